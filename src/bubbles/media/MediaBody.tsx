/*
 * Puts the pictures of a message into an `AlbumGrid` and its caption below, and passes presses on
 * with what the message knows: its id, its kind and the position of the picture. Without
 * attachments, it is drawn as words.
 */
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { attachmentsOf } from "../../db/contentMedia";
import { MessageWords } from "../MessageWords";
import type { MessageBodyProps } from "../messageProps";
import { captionOf } from "../messageText";
import { WordsBody } from "../WordsBody";
import { AlbumGrid } from "./AlbumGrid";

/**
 * For the caption, 240 - 14 = 226 remain: the pictures reach 7 further out on each side than the
 * words do.
 */
const WIDTH = 240;

/** Photos or a video, and what was written under them. */
export function MediaBody(props: MessageBodyProps) {
  const { row, onOpenMedia, onLongPress } = props.message;
  const { id, kind, content, status } = row.message;
  // The grid hands back an object from this same list, which is how `indexOf` finds its position.
  const attachments = useMemo(() => attachmentsOf(content), [content]);
  const caption = captionOf(row.message);
  // Whatever is not a video counts as an image.
  const mediaKind = kind === "video" ? "video" : "image";
  if (attachments.length === 0) return <WordsBody {...props} />;
  return (
    <>
      <View style={styles.pictures}>
        <AlbumGrid
          id={id}
          attachments={attachments}
          kind={mediaKind}
          maxWidth={WIDTH}
          isUploading={status === "pending"}
          isGif={content.gif === true}
          onPress={(attachment) => onOpenMedia(attachment, mediaKind, id, attachments.indexOf(attachment))}
          onLongPress={() => onLongPress(row)}
        />
      </View>
      {caption !== "" && (
        <View style={styles.caption}>
          <MessageWords {...props} text={caption} />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  // Nearer to the edge than words are, so that the round corners of both go together.
  pictures: { alignItems: "center", marginHorizontal: -7, marginTop: -2 },
  caption: { marginTop: 6, maxWidth: WIDTH - 14 },
});
