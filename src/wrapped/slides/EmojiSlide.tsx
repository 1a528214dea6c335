/*
 * Shows the first of the year's top emojis as a giant with its count, then the remaining ones as a
 * row of chips that comes in a little later. The order is taken from `stats.topEmojis` as it
 * stands; nothing is sorted here.
 */
import { StyleSheet, Text } from "react-native";
import { t } from "../../foundation/i18n";
import { Fonts, Spacing } from "../../ui/theme";
import { In } from "../motion";
import { Panel } from "../Panel";
import { grouped } from "../wording";
import { Body, GiantEmoji, Kicker, WHITE } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function EmojiSlide() {
  // Needs at least one emoji: with an empty list `first` is undefined and reading `first.emoji`
  // throws. `slideKeys` leaves this slide out in that case. With exactly one, `others` is empty
  // and the row is not drawn.
  const [first, ...others] = useWrappedYear().stats.topEmojis;
  return (
    <>
      <Kicker>{t("Your emoji")}</Kicker>
      <In delay={150}>
        <GiantEmoji emoji={first.emoji} />
        <Body>{t("used {value} times", { value: grouped(first.count) })}</Body>
      </In>
      {others.length > 0 && (
        <In delay={400} style={styles.others}>
          {others.map(({ emoji, count }) => (
            <Panel key={emoji} style={styles.chip}>
              <Text allowFontScaling={false} style={styles.emoji}>
                {emoji}
              </Text>
              <Text style={styles.count}>{count}</Text>
            </Panel>
          ))}
        </In>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  others: {
    alignSelf: "stretch",
    flexDirection: "row",
    gap: Spacing.two,
    justifyContent: "center",
    marginTop: Spacing.four,
  },
  chip: { alignItems: "center", flex: 1, maxWidth: 96, paddingVertical: 12 },
  emoji: { fontFamily: Fonts.emoji, fontSize: 32, lineHeight: 40 },
  count: { color: WHITE, fontFamily: Fonts.displaySemibold, fontSize: 14, lineHeight: 20 },
});
