/*
 * Sets MetaLine on a pill in the theme's surface colour, since there is no bubble whose look could
 * give the colours. The receipt is handed on for one's own messages, and `metaOf` gets null for
 * those of others. The caller's `style` comes last, so it wins over the pill's own.
 */
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import { Radius, useTheme } from "../ui/theme";
import { MetaLine } from "./MetaLine";
import { metaOf } from "./messageMeta";
import type { MessageBubbleProps } from "./messageProps";

/** The small line of a message without a bubble, readable on every wallpaper. */
export function MetaPill({ message, style }: { message: MessageBubbleProps; style?: StyleProp<ViewStyle> }) {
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

const styles = StyleSheet.create({
  pill: { borderRadius: Radius.pill, opacity: 0.92, paddingHorizontal: 7, paddingVertical: 2 },
});
