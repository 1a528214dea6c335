/*
 * Draws the pill for a photo or video that can be opened once. A database query gives the state of
 * the message for this person, and label, status and colours are all derived from it. If the state
 * holds a file, the pill is a button that leads to the media screen; if not, it is only a label.
 * Both forms share `Content`, which adds the upload's progress from the store.
 */
import { router } from "expo-router";
import { StyleSheet, Text, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import {
  isViewOnceOver,
  mediaWord,
  type ViewOnceState,
  viewOnceLabel,
  viewOnceStatus,
} from "../../media-pipeline/viewOnce";
import { viewOnceView } from "../../media-pipeline/viewOnceView";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { useUploadStore } from "../../sync/uploadProgress";
import { OnceMark } from "../../ui/OnceMark";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Radius, useTheme } from "../../ui/theme";
import type { BubbleLook } from "../bubbleLook";
import { isByMouse } from "../MessageSurface";
import type { MessageBodyProps } from "../messageProps";
import { LONG_PRESS_MS } from "../rowRules";

/**
 * Kept outside the component, so each render hands the query the same array.
 */
const TABLES = ["messages", "view_once_opens", "conversation_members", "conversations"] as const;

/** Stands for a photo or video that opens one time: for whoever got it the way there, for its sender what became of it. */
export function ViewOncePill({ message, look }: MessageBodyProps) {
  const { row, meId, onLongPress } = message;
  const { id } = row.message;
  // Both ids are used inside the query, so both are listed for it. While there is no state,
  // nothing is drawn.
  const view = useDbQuery((db) => viewOnceView(db, id, meId), [id, meId], TABLES);
  if (!view) return null;
  const { file } = view;
  const label = viewOnceLabel(view);
  const fill = { backgroundColor: look.card };
  // The route gets the file's id and, as `once`, the id of the message it belongs to.
  const open = () => {
    if (file) router.navigate({ pathname: "/media/[blobId]", params: { blobId: file.blobId, once: id } });
  };
  // Without a file there is nothing to open, so this form has no button role and answers neither
  // taps nor long presses.
  if (!file) {
    return (
      <View accessible accessibilityLabel={label} style={[styles.pill, fill]}>
        <Content view={view} look={look} />
      </View>
    );
  }
  return (
    <PressableScale
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={t("Opens it one time. It is gone after you close it")}
      haptic="light"
      delayLongPress={LONG_PRESS_MS}
      onPress={open}
      onLongPress={(event) => (isByMouse(event) ? open() : onLongPress(row))}
      style={[styles.pill, fill]}
    >
      <Content view={view} look={look} />
    </PressableScale>
  );
}

function Content({ view, look }: { view: ViewOnceState; look: BubbleLook }) {
  const theme = useTheme();
  // Without an `uploadId`, the store isn't asked and no percentage appears.
  const progress = useUploadStore((store) => (view.uploadId ? store.progress[view.uploadId] : undefined));
  // The percentage is part of the status text, so without a status it isn't shown either.
  const status = viewOnceStatus(view);
  const isOver = isViewOnceOver(view);
  // Used only until it is over. From then on the mark is dashed, in the colour of the details, and
  // gets no `fill`.
  const mark = view.mine
    ? { color: theme.accent, fill: look.text }
    : { color: theme.onAccent, fill: theme.accent };
  return (
    <>
      <OnceMark size={22} {...(isOver ? { color: look.meta, dashed: true } : mark)} />
      <Text style={[styles.word, { color: isOver ? look.meta : look.text }]}>{mediaWord(view.media)}</Text>
      {status && (
        <Text numberOfLines={1} style={[styles.status, { color: look.meta }]}>
          {`· ${status}`}
          {progress !== undefined && ` ${Math.round(progress * 100)}%`}
        </Text>
      )}
    </>
  );
}

/**
 * Only the status may shrink: in a narrow bubble it is cut to one line, and the word before it
 * stays whole.
 */
const styles = StyleSheet.create({
  pill: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    gap: 8,
    marginHorizontal: -7,
    marginTop: -2,
    minWidth: 150,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  word: { fontFamily: Fonts.semibold, fontSize: 15, lineHeight: 20 },
  status: { flexShrink: 1, fontFamily: Fonts.regular, fontSize: 14, lineHeight: 20 },
});
