/*
 * Offers a row of quick reactions to a moment, with one more button at the end for everything
 * else. Pressing a quick one reports its emoji at once, while the last button just asks the caller
 * to open a choice. The value comes from outside and nothing is remembered here, so a press shows
 * as chosen only when the caller passes the new value back.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { choiceProps } from "../../ui/choice";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Spacing } from "../../ui/theme";

/**
 * Each emoji is also its button's key, so none may appear twice.
 */
const QUICK_REACTIONS = ["❤️", "😂", "😮", "😢", "🔥", "👏"];

interface ReactionsProps {
  /** Mine. */
  value: string | null;
  /**
   * Also called for the emoji that is already chosen; what that means is up to the caller.
   */
  onReact: (emoji: string) => void;
  onMore: () => void;
}

export function Reactions({ value, onReact, onMore }: ReactionsProps) {
  // A reaction from outside the row takes the place of the plus. With "🔥" this is null and the
  // fifth button is lit; with "🎉" the last button shows it, lit, and still leads to onMore.
  const other = value && !QUICK_REACTIONS.includes(value) ? value : null;
  return (
    <View style={styles.row}>
      {QUICK_REACTIONS.map((emoji) => (
        <RoundButton
          key={emoji}
          emoji={emoji}
          label={t("React {emoji}", { emoji })}
          isChosen={emoji === value}
          onPress={() => onReact(emoji)}
        />
      ))}
      <RoundButton
        emoji={other}
        label={
          other
            ? t("Your reaction {pickedReaction}, pick another", { pickedReaction: other })
            : t("More reactions")
        }
        isChosen={other !== null}
        onPress={onMore}
      />
    </View>
  );
}

interface RoundButtonProps {
  /** Null for a plus. */
  emoji: string | null;
  label: string;
  isChosen: boolean;
  onPress: () => void;
}

function RoundButton({ emoji, label, isChosen, onPress }: RoundButtonProps) {
  return (
    <PressableScale
      {...choiceProps(isChosen)}
      accessibilityLabel={label}
      scaleTo={0.8}
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={onPress}
      style={styles.button}
    >
      <View style={[styles.disc, isChosen && styles.chosen]}>
        {emoji ? (
          <Text allowFontScaling={false} style={styles.emoji}>
            {emoji}
          </Text>
        ) : (
          <Icon name="add" size={22} color="#FFFFFF" />
        )}
      </View>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", gap: Spacing.one, justifyContent: "space-between" },
  button: { alignItems: "center", flex: 1, maxWidth: 46 },
  disc: {
    alignItems: "center",
    aspectRatio: 1,
    backgroundColor: "rgba(255,255,255,0.16)",
    borderRadius: 23,
    justifyContent: "center",
    width: "100%",
  },
  chosen: { backgroundColor: "rgba(255,255,255,0.42)", transform: [{ scale: 1.08 }] },
  emoji: { fontFamily: Fonts.emoji, fontSize: 23, lineHeight: 30 },
});
