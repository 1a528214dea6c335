/*
 * Lists what was shared in the year, one panel for photos, videos and voice minutes, with a number
 * that counts up as its panel comes in. Kinds with a count of 0 are left out, and `slideKeys`
 * drops the slide when all three are 0.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Fonts, Spacing } from "../../ui/theme";
import { CountUp, In } from "../motion";
import { Panel } from "../Panel";
import { Body, Kicker, WHITE } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function MediaSlide() {
  const { photos, videos, voiceMinutes } = useWrappedYear().stats;
  // The word is chosen by its count, since it stands apart from the animated number. Filtering
  // comes before the rows are numbered for their delays: with 0 photos, 1 video and 3 voice
  // minutes, "video" comes in at 150 ms and "minutes of voice notes" at 300 ms.
  const rows = [
    { emoji: "📸", count: photos, word: photos === 1 ? t("photo") : t("photos") },
    { emoji: "🎬", count: videos, word: videos === 1 ? t("video") : t("videos") },
    {
      emoji: "🎙️",
      count: voiceMinutes,
      word: voiceMinutes === 1 ? t("minute of voice notes") : t("minutes of voice notes"),
    },
  ].filter(({ count }) => count > 0);
  return (
    <>
      <Kicker>{t("Shared")}</Kicker>
      <View style={styles.rows}>
        {rows.map(({ emoji, count, word }, index) => (
          <In key={emoji} delay={150 + 150 * index}>
            <Panel style={styles.row}>
              <Text allowFontScaling={false} style={styles.emoji}>
                {emoji}
              </Text>
              <View style={styles.words}>
                <CountUp value={count} delay={150 + 150 * index} style={styles.count} />
                <Body style={styles.word}>{word}</Body>
              </View>
            </Panel>
          </In>
        ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  rows: { alignSelf: "stretch", gap: 12, marginTop: Spacing.three },
  row: { alignItems: "center", flexDirection: "row", gap: 20, paddingHorizontal: 20, paddingVertical: 14 },
  words: { alignItems: "flex-start", flex: 1 },
  emoji: { fontFamily: Fonts.emoji, fontSize: 48, lineHeight: 60 },
  count: { color: WHITE, fontFamily: Fonts.display, fontSize: 38, letterSpacing: -1.5, lineHeight: 46 },
  word: { textAlign: "left" },
});
