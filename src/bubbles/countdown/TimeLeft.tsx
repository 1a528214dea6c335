/*
 * Draws the time between now and at as three tiles, or as a single line of text once timeLeft says
 * it is over. There is no clock in here: the tiles move on only when the caller renders again with
 * a later now.
 */
import { StyleSheet, Text, View } from "react-native";
import { t, tn } from "../../foundation/i18n";
import { twoDigits } from "../../ui/dates";
import { Fonts, Radius } from "../../ui/theme";
import type { BubbleLook } from "../bubbleLook";
import { timeLeft } from "../countdown";

interface TimeLeftProps {
  at: number;
  now: number;
  look: BubbleLook;
}

/** As many digits fit at full size. */
const FULL_SIZE_DIGITS = 4;

export function TimeLeft({ at, now, look }: TimeLeftProps) {
  const { days, hours, minutes, seconds, done } = timeLeft(at, now);
  if (done) return <Text style={[styles.over, { color: look.text }]}>{t("🎉 It's time!")}</Text>;
  // There are three tiles in both cases, so the row keeps its layout when the last day runs out.
  // While days are left, seconds give way to them; below one day they take the free place. The
  // units differ within each set, which lets them serve as keys.
  const tiles =
    days > 0
      ? [
          [String(days), tn(days, "day", "days")],
          [twoDigits(hours), "h"],
          [twoDigits(minutes), "min"],
        ]
      : [
          [twoDigits(hours), "h"],
          [twoDigits(minutes), "min"],
          [twoDigits(seconds), "s"],
        ];
  // The row is one element to a screen reader, read as a sentence without seconds. Up to four
  // digits a value is drawn at size 22. Beyond that it shrinks in proportion, so that five digits
  // get 22 * 4 / 5 = 17.6 and still fit on the one line.
  return (
    <View
      accessible
      accessibilityRole="timer"
      accessibilityLabel={t("{days} days {hours} hours {minutes} minutes left", { days, hours, minutes })}
      style={styles.tiles}
    >
      {tiles.map(([value, unit]) => (
        <View key={unit} style={[styles.tile, { backgroundColor: look.card }]}>
          <Text
            maxFontSizeMultiplier={MOST_ENLARGED}
            numberOfLines={1}
            style={[
              styles.value,
              {
                color: look.text,
                fontSize: (22 * FULL_SIZE_DIGITS) / Math.max(FULL_SIZE_DIGITS, value.length),
              },
            ]}
          >
            {value}
          </Text>
          <Text
            maxFontSizeMultiplier={MOST_ENLARGED}
            numberOfLines={1}
            style={[styles.unit, { color: look.text }]}
          >
            {unit}
          </Text>
        </View>
      ))}
    </View>
  );
}

/** Three tiles have to stand side by side in a bubble. */
const MOST_ENLARGED = 1.5;

const styles = StyleSheet.create({
  over: { fontFamily: Fonts.bold, fontSize: 18, lineHeight: 26, paddingVertical: 6, textAlign: "center" },
  tiles: { flexDirection: "row", gap: 6 },
  tile: { alignItems: "center", borderRadius: Radius.md, flex: 1, paddingHorizontal: 4, paddingVertical: 8 },
  value: { fontFamily: Fonts.bold, fontVariant: ["tabular-nums"], lineHeight: 28 },
  unit: { fontFamily: Fonts.medium, fontSize: 11, lineHeight: 15 },
});
