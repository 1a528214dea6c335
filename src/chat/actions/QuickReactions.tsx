/*
 * Draws a row with the person's chosen emojis and a plus button at its end. A tap reports the
 * emoji and a long press reports its place in the row, so that the owner can react or offer a
 * replacement. Nothing is changed here: the emojis come from the preferences and the marks from
 * reacted.
 */
import { StyleSheet, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { choiceProps } from "../../ui/choice";
import { EmojiPicture } from "../../ui/EmojiPicture";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Radius, Spacing, useTheme } from "../../ui/theme";

interface QuickReactionsProps {
  /** The person's own on the message. */
  reacted: string[];
  /**
   * Also called for an emoji that is already in reacted, so the owner has to treat it as a toggle.
   */
  onReact: (emoji: string) => void;
  onMoreReactions: () => void;
  /** Puts another emoji in this place. */
  onChangeQuick: (index: number) => void;
}

/** Each comes a little after the one before. */
const entranceOf = (place: number) => ZoomIn.springify().delay(40 + 35 * place);

/**
 * Places count from 0, and the plus button takes the one after the last emoji. With six emojis the
 * first starts after 40 ms, the second after 75, and the button after 40 + 35 × 6 = 250.
 */
export function QuickReactions({ reacted, onReact, onMoreReactions, onChangeQuick }: QuickReactionsProps) {
  const theme = useTheme();
  // The emoji itself is the key, so it must not occur twice in this list. A replaced emoji counts
  // as a new view and plays its entrance again, while the others stay.
  const quickReactions = usePrefsStore((prefs) => prefs.quickReactions);
  return (
    <View style={styles.row}>
      {quickReactions.map((emoji, index) => (
        <Animated.View key={emoji} entering={entranceOf(index)} style={styles.place}>
          <PressableScale
            {...choiceProps(reacted.includes(emoji))}
            accessibilityLabel={t("React {emoji}", { emoji })}
            accessibilityHint={t("Long press to put another emoji here")}
            accessibilityActions={[{ name: "longpress", label: t("Change this shortcut") }]}
            onAccessibilityAction={() => onChangeQuick(index)}
            delayLongPress={350}
            scaleTo={1.25}
            dimTo={1}
            onPress={() => onReact(emoji)}
            onLongPress={() => onChangeQuick(index)}
            style={[styles.button, reacted.includes(emoji) && { backgroundColor: theme.accentSoft }]}
          >
            <EmojiPicture emoji={emoji} size={28} />
          </PressableScale>
        </Animated.View>
      ))}
      <Animated.View entering={entranceOf(quickReactions.length)} style={styles.place}>
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("More reactions")}
          onPress={onMoreReactions}
          style={[styles.button, { backgroundColor: theme.surface }]}
        >
          <Icon name="add" size={22} color={theme.textSecondary} />
        </PressableScale>
      </Animated.View>
    </View>
  );
}

/**
 * React Native doesn't shrink views by default, hence the flexShrink. The button has no fixed
 * height: its aspect ratio lets it follow the narrowed width and stay round.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    justifyContent: "space-between",
    paddingBottom: Spacing.two,
    paddingHorizontal: Spacing.three,
  },
  // Seven of them are wider than a small phone.
  place: { flexShrink: 1, width: 44 },
  button: { alignItems: "center", aspectRatio: 1, borderRadius: Radius.pill, justifyContent: "center" },
});
