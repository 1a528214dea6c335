/*
 * Draws the messages that go without a bubble: a sticker, or a few large emoji. Both sit on a
 * MessageSurface, so they can be held and tapped twice like others, and both carry a MetaPill with
 * the time. `stickerOf` comes first: its result is the `sticker` that StickerMessage needs, and
 * null means the message cannot be shown as one.
 */
import { Image } from "expo-image";
import { type StyleProp, StyleSheet, Text, type ViewStyle } from "react-native";
import type { Message } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import { type Sticker, stickerFor } from "../ui/art";
import { Fonts, Radius, useTheme } from "../ui/theme";
import { MessageSurface } from "./MessageSurface";
import { MetaLine } from "./MetaLine";
import { metaOf } from "./messageMeta";
import type { MessageBubbleProps } from "./messageProps";

/**
 * The pill lies over the picture's lower right corner and, being absolute, adds no height. The
 * picture is an element of its own for screen readers, named by the sticker's emoji.
 */
export function StickerMessage({ message, sticker }: { message: MessageBubbleProps; sticker: Sticker }) {
  return (
    <MessageSurface message={message}>
      <Image
        accessible
        accessibilityLabel={t("Sticker {fallback}", { fallback: sticker.emoji })}
        source={sticker.source}
        contentFit="contain"
        style={styles.sticker}
      />
      <MetaPill message={message} style={styles.over} />
    </MessageSurface>
  );
}

/** One of the app's own stickers. */
export function stickerOf({ kind, content, deletedAt, undecryptable }: Message): Sticker | null {
  // The kind alone is not enough: a deleted or undecryptable sticker gives null before its content
  // is looked at.
  if (kind !== "sticker" || deletedAt !== null || undecryptable) return null;
  return stickerFor(content.pack, content.sticker);
}

/** A few emoji say enough without a bubble. */
export function EmojiMessage({ message, emoji }: { message: MessageBubbleProps; emoji: string }) {
  // The alignment holds for emoji and pill alike, so both keep to the writer's side, whichever is
  // wider.
  return (
    <MessageSurface message={message} style={{ alignItems: message.isMine ? "flex-end" : "flex-start" }}>
      <Text style={styles.emoji}>{emoji}</Text>
      <MetaPill message={message} />
    </MessageSurface>
  );
}

/** Readable on every wallpaper. */
export function MetaPill({ message, style }: { message: MessageBubbleProps; style?: StyleProp<ViewStyle> }) {
  // `style` comes last, which lets the sticker lay the pill over its corner; the emoji pass none
  // and have it below them.
  const theme = useTheme();
  return (
    <MetaLine
      message={message}
      meta={metaOf(message.row, message.isMine ? message.receipt : null)}
      color={theme.textSecondary}
      readColor={theme.accent}
      style={[styles.pill, { backgroundColor: theme.surface }, style]}
    />
  );
}

/**
 * Height and width alike; with `contentFit="contain"` a picture that is not square is fitted
 * inside, not cropped.
 */
const SIZE = 148;

const styles = StyleSheet.create({
  sticker: { height: SIZE, width: SIZE },
  emoji: { fontFamily: Fonts.emoji, fontSize: 46, letterSpacing: 2, lineHeight: 58 },
  pill: { borderRadius: Radius.pill, opacity: 0.92, paddingHorizontal: 7, paddingVertical: 2 },
  over: { bottom: 2, position: "absolute", right: 2 },
});
