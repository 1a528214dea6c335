/*
 * Shows the quick reactions as a row of tiles and lets the user replace them one at a time.
 * Pressing a tile remembers its index, which opens the emoji picker; the pick is put in that place
 * and saved to the preferences. A reset link appears while the list differs from the defaults.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { DEFAULT_QUICK_REACTIONS, withQuickReaction } from "../foundation/rules/reactionRules";
import { Card } from "../ui/controls/Card";
import { Labelled } from "../ui/controls/Section";
import { EmojiPicture } from "../ui/EmojiPicture";
import { EmojiPickerSheet } from "../ui/emoji/EmojiPickerSheet";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useLastGiven } from "../ui/useLastGiven";

/** The emoji that a held message offers first. */
export function QuickReactionsCard() {
  const theme = useTheme();
  const { quickReactions, set } = usePrefsStore();
  // Index of the place being changed, or null while the picker is closed. Compare it with null,
  // not by truthiness: 0 is the first place.
  const [changed, setChanged] = useState<number | null>(null);
  // Used for the picker's selected emoji in place of `changed`, which turns null as soon as the
  // picker is told to close.
  const shown = useLastGiven(changed);

  const pick = (emoji: string) => {
    // This closes the picker but leaves `changed` as it was in this call. If the third place was
    // pressed, it is still 2 below and the emoji goes there.
    setChanged(null);
    if (changed === null) return;
    set({ quickReactions: withQuickReaction(quickReactions, changed, emoji) });
    toast(t("{emoji} is now a quick reaction", { emoji }), "success");
  };
  // The emoji serves as the key, so the list must not hold the same one twice. The comparison with
  // the defaults heeds order: the same emoji in another order still bring up the reset link.
  // Resetting stores a copy, which keeps the shared default array out of the store.
  return (
    <Labelled label={t("QUICK REACTIONS")}>
      <Card>
        <View style={styles.places}>
          {quickReactions.map((emoji, index) => (
            <PressableScale
              key={emoji}
              accessibilityRole="button"
              accessibilityLabel={t("Quick reaction {value} of {length}: {emoji}", {
                ...{ value: index + 1, length: quickReactions.length, emoji },
              })}
              accessibilityHint={t("Choose another emoji for this place")}
              haptic="selection"
              scaleTo={0.9}
              hitSlop={Spacing.one}
              onPress={() => setChanged(index)}
              style={[
                styles.place,
                {
                  backgroundColor: theme.surfaceRaised,
                  borderColor: index === 0 ? theme.accent : "transparent",
                },
              ]}
            >
              <EmojiPicture emoji={emoji} size={26} />
            </PressableScale>
          ))}
        </View>
        <ThemedText type="small" secondary>
          {t("Shown first when you hold a message. A double tap reacts with the first one.")}
        </ThemedText>
        {quickReactions.join() !== DEFAULT_QUICK_REACTIONS.join() && (
          <PressableScale
            accessibilityRole="button"
            hitSlop={12}
            onPress={() => set({ quickReactions: [...DEFAULT_QUICK_REACTIONS] })}
            style={styles.reset}
          >
            <ThemedText type="link">{t("Back to the usual six")}</ThemedText>
          </PressableScale>
        )}
      </Card>
      <EmojiPickerSheet
        visible={changed !== null}
        title={t("Choose a quick reaction")}
        selected={shown === null ? undefined : [quickReactions[shown]]}
        onPick={pick}
        onClose={() => setChanged(null)}
      />
    </Labelled>
  );
}

/**
 * Tiles share the width evenly and stay square, up to 52 across. Each has a border of 2,
 * transparent except on the first, so the accent outline does not change a tile's size.
 */
const styles = StyleSheet.create({
  places: { flexDirection: "row", gap: Spacing.two, justifyContent: "space-between" },
  place: {
    alignItems: "center",
    aspectRatio: 1,
    borderRadius: Radius.md,
    borderWidth: 2,
    flex: 1,
    justifyContent: "center",
    maxWidth: 52,
  },
  reset: { alignSelf: "flex-start" },
});
