/*
 * Draws moving dots in a bubble coloured like an incoming message, as the footer of the message
 * list. It reads the typing state itself, so the list need not be told when somebody starts or
 * stops.
 */
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown, FadeOutDown } from "react-native-reanimated";
import { TypingDots } from "../../chats/TypingDots";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useChatControls, useChatFacts } from "../chatControls";
import { useTypingNames } from "../header/useTypingNames";

/** Where the next message is being written. */
export function TypingBubble() {
  const theme = useTheme();
  const { id, meId } = useChatControls();
  // Only whether there are names matters: one person typing or five give the same single bubble.
  const isSomebodyTyping = useTypingNames(id, meId, useChatFacts().usersById).length > 0;
  if (!isSomebodyTyping) return null;
  return (
    <View style={styles.line}>
      <Animated.View
        entering={FadeInDown.duration(180)}
        exiting={FadeOutDown.duration(140)}
        style={[styles.bubble, { backgroundColor: theme.bubbleIn }]}
      >
        <TypingDots color={theme.textSecondary} size={7} />
      </Animated.View>
    </View>
  );
}

/**
 * Aligning to the start keeps the bubble as wide as its dots instead of stretched across the list.
 */
const styles = StyleSheet.create({
  line: { alignItems: "flex-start" },
  bubble: {
    borderRadius: Radius.lg,
    borderBottomLeftRadius: 6,
    marginHorizontal: Spacing.three,
    marginTop: Spacing.two,
    paddingHorizontal: 14,
    paddingVertical: 12,
  },
});
