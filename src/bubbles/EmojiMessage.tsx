/*
 * Shows emoji large and without a bubble, with the meta details in a pill below. Both stand at the
 * right for one's own message and at the left for others, and share one MessageSurface.
 */
import { StyleSheet, Text } from "react-native";
import { Fonts } from "../ui/theme";
import { MessageSurface } from "./MessageSurface";
import { MetaPill } from "./MetaPill";
import type { MessageBubbleProps } from "./messageProps";

/** A few emoji say enough without a bubble. */
export function EmojiMessage({ message, emoji }: { message: MessageBubbleProps; emoji: string }) {
  return (
    <MessageSurface message={message} style={{ alignItems: message.isMine ? "flex-end" : "flex-start" }}>
      <Text style={styles.emoji}>{emoji}</Text>
      <MetaPill message={message} />
    </MessageSurface>
  );
}

/**
 * The line is 58 high for letters of 46, which leaves 12 for glyphs that reach beyond their size.
 */
const styles = StyleSheet.create({
  emoji: { fontFamily: Fonts.emoji, fontSize: 46, letterSpacing: 2, lineHeight: 58 },
});
