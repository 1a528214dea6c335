/*
 * Shows the answered message in short, as a button inside the answer. A press hands the quoted
 * message's id to `onPressQuote`, while a long press opens the options of the answer itself.
 * Nothing is drawn when there is no quoted message or when `isCleared` finds it emptied.
 */
import { Pressable, StyleSheet, Text } from "react-native";
import type { Message } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Fonts, Radius } from "../ui/theme";
import type { BubbleLook } from "./bubbleLook";
import { isByMouse } from "./MessageSurface";
import type { MessageBubbleProps } from "./messageProps";
import { briefText } from "./messageText";
import { LONG_PRESS_MS, nameOf } from "./rowRules";

interface QuotedMessageProps {
  message: MessageBubbleProps;
  look: BubbleLook;
}

/** What the message answers. */
export function QuotedMessage({ message, look }: QuotedMessageProps) {
  // `row` is the answer, not the quote. The chain in `onLongPress` stops at its first true part,
  // so a deleted answer or a press by mouse never gets as far as opening the options.
  const { row, meId, usersById, onPressQuote, onLongPress } = message;
  const quoted = row.replyTo;
  if (!quoted || isCleared(quoted)) return null;
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      delayLongPress={LONG_PRESS_MS}
      onPress={() => onPressQuote(quoted.id)}
      onLongPress={(event) => row.message.deletedAt !== null || isByMouse(event) || onLongPress(row)}
      style={[styles.quote, { backgroundColor: look.quoteBackground, borderLeftColor: look.quoteBar }]}
    >
      <Text numberOfLines={1} style={[styles.name, { color: look.text }]}>
        {quoted.senderId === meId ? t("You") : nameOf(usersById.get(quoted.senderId))}
      </Text>
      <Text numberOfLines={2} style={[styles.text, { color: look.meta }]}>
        {briefText(quoted)}
      </Text>
    </Pressable>
  );
}

/** Its row stayed for its number alone. */
function isCleared({ hiddenLocally, deletedAt, content }: Message): boolean {
  // It takes all three: hidden, not deleted, and without content. A hidden message with content
  // `{}` and no `deletedAt` is left out, but one that still has a field in its content, or that
  // was deleted, keeps its quote.
  return hiddenLocally && deletedAt === null && Object.keys(content).length === 0;
}

const styles = StyleSheet.create({
  quote: {
    borderLeftWidth: 3,
    borderRadius: Radius.xs,
    gap: 1,
    marginBottom: 5,
    marginHorizontal: -4,
    marginTop: 1,
    paddingHorizontal: 8,
    paddingVertical: 5,
  },
  name: { fontFamily: Fonts.semibold, fontSize: 12, lineHeight: 16 },
  text: { fontFamily: Fonts.regular, fontSize: 13, lineHeight: 17 },
});
