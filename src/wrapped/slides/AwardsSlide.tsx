/*
 * Turns the year's winners into a column of panels, the award's emoji and title beside the
 * winner's name. Stats and names come from `useWrappedYear`, and an award without a winner gets no
 * panel. `slideKeys` drops the whole slide when none of the three was won.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { FittingText } from "../../platform/FittingText";
import { Fonts, Spacing } from "../../ui/theme";
import { In } from "../motion";
import { Panel } from "../Panel";
import { Body, Kicker, SOFT_WHITE, WHITE } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function AwardsSlide() {
  const { stats, nameOf } = useWrappedYear();
  // Listed in the order they appear on screen. The emoji is also the React key, so two awards must
  // not share one.
  const awards = [
    { emoji: "🗣️", title: t("Chatterbox"), winner: stats.chatterbox },
    { emoji: "🦉", title: t("Night owl"), winner: stats.nightOwl },
    { emoji: "👑", title: t("Emoji royalty"), winner: stats.emojiKing },
  ];
  // `flatMap` drops awards without a winner before `map` numbers them, so the entrances leave no
  // gap: with the first award missing, the other two come in after 200 and 400 ms, not 400 and
  // 600.
  return (
    <>
      <Kicker>{t("And the awards go to")}</Kicker>
      <View style={styles.awards}>
        {awards
          .flatMap(({ winner, ...award }) => (winner ? [{ ...award, name: nameOf(winner.userId) }] : []))
          .map(({ emoji, title, name }, index) => (
            <In key={emoji} delay={200 + 200 * index}>
              <Panel style={styles.award}>
                <Text allowFontScaling={false} style={styles.emoji}>
                  {emoji}
                </Text>
                <View style={styles.words}>
                  <Body style={styles.title}>{title}</Body>
                  <FittingText style={styles.name}>{name}</FittingText>
                </View>
              </Panel>
            </In>
          ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  awards: { alignSelf: "stretch", gap: 12, marginTop: Spacing.three },
  award: { alignItems: "center", flexDirection: "row", gap: 20, paddingHorizontal: 20, paddingVertical: 16 },
  emoji: { fontFamily: Fonts.emoji, fontSize: 48, lineHeight: 60 },
  words: { flex: 1 },
  title: { color: SOFT_WHITE, fontSize: 15, lineHeight: 20, textAlign: "left" },
  name: { color: WHITE, fontFamily: Fonts.display, fontSize: 24, letterSpacing: -0.8, lineHeight: 32 },
});
