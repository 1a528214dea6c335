import { PixelRatio, StyleSheet, Text } from "react-native";
import { t } from "../foundation/i18n";
import { Fonts } from "../ui/theme";
import { formatRemaining } from "./expiry";
import type { MessageMeta } from "./messageMeta";

const BLANK = "\u00a0";
const BLANK_WIDTH = 3.1;
const LETTER_WIDTH = 6.4;
const ICON_WIDTH = 14;
const GAP = 4;

/** Blanks that go on in the last line of a text, so that the small line over its end covers no word. */
export function EndRoom({ meta }: { meta: MessageMeta }) {
  const width = GAP + widthOf(meta) / PixelRatio.getFontScale();
  return <Text style={styles.room}>{` ${BLANK.repeat(Math.ceil(width / BLANK_WIDTH))}`}</Text>;
}

/** Rather too much than too little. */
function widthOf({ isPinned, isStarred, sentAt, expiresAt, isEdited, time, receipt }: MessageMeta): number {
  const left = expiresAt !== null && formatRemaining(expiresAt, Math.max(Date.now(), sentAt));
  const texts = [time, isEdited && t("edited"), left].filter(isText);
  const icons = [isPinned, isStarred, expiresAt !== null, receipt !== null].filter(Boolean).length;
  const letters = texts.join("").length;
  return (
    letters * LETTER_WIDTH * PixelRatio.getFontScale() + icons * ICON_WIDTH + (texts.length + icons) * GAP
  );
}

function isText(value: string | false): value is string {
  return value !== false;
}

const styles = StyleSheet.create({
  room: { fontFamily: Fonts.regular, fontSize: 11, userSelect: "none" },
});
