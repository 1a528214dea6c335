/*
 * Shows the first attachment of a message as a card with its icon, name, type and size, and the
 * caption below. A tap opens the file, unless it is still being uploaded or opened: the upload
 * store tells the one, the card's own state the other. The icon's place shows a spinner during
 * opening, and the details line counts the percentage during an upload. A message without any
 * attachment is drawn as words instead.
 */
import { useMemo, useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { attachmentsOf, type StoredAttachment } from "../../db/contentMedia";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { formatBytes } from "../../media-pipeline/fileNames";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { useUploadStore } from "../../sync/uploadProgress";
import { tell } from "../../ui/ask";
import { Icon } from "../../ui/Icon";
import { Spinner } from "../../ui/Spinner";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import type { BubbleLook } from "../bubbleLook";
import { isByMouse } from "../MessageSurface";
import { MessageWords } from "../MessageWords";
import type { MessageBodyProps } from "../messageProps";
import { captionOf } from "../messageText";
import { LONG_PRESS_MS } from "../rowRules";
import { WordsBody } from "../WordsBody";
import { fileLook } from "./fileLook";
import { openFile } from "./openFile";

/** A file of any kind, and what was written under it. */
export function FileBody(props: MessageBodyProps) {
  const { row, onLongPress } = props.message;
  const { id, content } = row.message;
  // Further attachments are not shown. The list is read again only when `content` is another
  // object.
  const file = useMemo(() => attachmentsOf(content)[0], [content]);
  const caption = captionOf(row.message);
  // Has to stay below `useMemo`: React needs the same hooks in each render, whether there is a
  // file or not.
  if (!file) return <WordsBody {...props} />;
  return (
    <>
      <FileCard key={id} file={file} look={props.look} onLongPress={() => onLongPress(row)} />
      {caption !== "" && <MessageWords {...props} text={caption} />}
    </>
  );
}

interface FileCardProps {
  file: StoredAttachment;
  look: BubbleLook;
  onLongPress: () => void;
}

function FileCard({ file, look, onLongPress }: FileCardProps) {
  const [isOpening, setOpening] = useState(false);
  // Picks out the one number for this file, so the progress of other uploads doesn't render the
  // card again.
  const progress = useUploadStore((store) => store.progress[file.blobId]);
  // Compared with undefined, since 0 is an upload too: one that has just begun.
  const isUploading = progress !== undefined;
  // An empty name is replaced as well, which `??` would not do. `fileLook` then gets the
  // replacement too.
  const name = file.name || t("File");
  const { icon, color, label } = fileLook(name, file.mime);
  const size = formatBytes(file.size);
  const open = async () => {
    // Taps and long presses by mouse both end up here, so this one check covers them.
    if (isUploading || isOpening) return;
    setOpening(true);
    try {
      await openFile(file);
    } catch (error) {
      // Nobody waits for the message to be closed: `finally` runs at once and takes the spinner
      // away while it may still be showing.
      void tell(t("Could not open the file"), errorMessage(error));
    } finally {
      // Runs after success and failure alike. Without it, a failed try would leave the card
      // spinning and deaf to further taps.
      setOpening(false);
    }
  };
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={t("{name}, {label}, {value}. Open", { name, label, value: size })}
      delayLongPress={LONG_PRESS_MS}
      onPress={() => void open()}
      onLongPress={(event) => (isByMouse(event) ? void open() : onLongPress())}
      style={({ pressed }) => [styles.card, { backgroundColor: look.card }, pressed && styles.pressed]}
    >
      <View style={[styles.kind, { backgroundColor: color }]}>
        {isOpening ? (
          <Spinner size="small" color="#FFFFFF" />
        ) : (
          <Icon name={icon} size={22} color="#FFFFFF" />
        )}
      </View>
      <View style={styles.words}>
        <Text numberOfLines={2} style={[styles.name, { color: look.text }]}>
          {name}
        </Text>
        <Text style={[styles.details, { color: look.meta }]}>
          {`${label} · ${size}`}
          {isUploading && t(" · Uploading {value}%", { value: Math.round(progress * 100) })}
        </Text>
      </View>
      <Icon
        name={isUploading ? "cloud-upload-outline" : "open-outline"}
        size={isUploading ? 20 : 18}
        color={look.meta}
      />
    </Pressable>
  );
}

/**
 * The card is between 220 and 280 wide. `words` takes what the two icons leave, and its `minWidth`
 * of 0 lets it get narrower than a long name, which then wraps or is cut after two lines.
 */
const styles = StyleSheet.create({
  card: {
    alignItems: "center",
    borderRadius: Radius.lg,
    flexDirection: "row",
    gap: 10,
    marginHorizontal: -7,
    marginTop: -2,
    maxWidth: 280,
    minWidth: 220,
    padding: Spacing.two,
    paddingRight: 12,
  },
  pressed: { opacity: 0.8 },
  kind: { alignItems: "center", borderRadius: 12, height: 44, justifyContent: "center", width: 44 },
  words: { flex: 1, minWidth: 0 },
  name: { fontFamily: Fonts.semibold, fontSize: 15, lineHeight: 20 },
  details: { fontFamily: Fonts.medium, fontSize: 12, fontVariant: ["tabular-nums"], lineHeight: 16 },
});
