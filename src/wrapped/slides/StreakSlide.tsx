/*
 * Shows the longest run of days as a figure and as squares that light up one by one, then the
 * number of active days in the year. The squares are decoration for the figure above them and
 * hidden from screen readers.
 */
import { StyleSheet, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import { t, tn } from "../../foundation/i18n";
import { Spacing } from "../../ui/theme";
import { In } from "../motion";
import { Body, Figure, Kicker, Title, WHITE } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function StreakSlide() {
  const { longestStreak, activeDays } = useWrappedYear().stats;
  return (
    <>
      <Kicker>{t("Longest streak")}</Kicker>
      <In delay={150}>
        <Figure text={`🔥 ${longestStreak}`} />
        <Title>{longestStreak === 1 ? t("day") : t("days in a row")}</Title>
      </In>
      <Days count={longestStreak} />
      <In delay={350}>
        <Body>
          {tn(activeDays, "1 day with messages this year.", "{count} days with messages this year.")}
        </Body>
      </In>
    </>
  );
}

/**
 * Limits the squares to 56, so that a long streak does not outgrow the slide; the figure still
 * tells its full length.
 */
const MOST_WEEKS = 8;

/** As on a calendar's page, a week in a row. */
function Days({ count }: { count: number }) {
  // Whole weeks are drawn, and the days past the streak stay dim: 10 days make 2 weeks, 14 squares
  // with 10 lit. 60 days would need 9 weeks and are cut to 8, all lit. Opacity is divided by the
  // lit squares and not by `count`, so the last one always reaches 1: with 10 days it climbs from
  // 0.37 to 1.
  const weeks = Math.min(MOST_WEEKS, Math.ceil(count / 7));
  return (
    <View aria-hidden style={styles.days}>
      {Array.from({ length: weeks * 7 }, (_, day) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place
        <View key={day} style={styles.day}>
          {day < count && (
            <Animated.View
              entering={ZoomIn.duration(220).delay(450 + 25 * day)}
              style={[
                styles.day,
                styles.lit,
                { opacity: 0.3 + (0.7 * (day + 1)) / Math.min(count, weeks * 7) },
              ]}
            />
          )}
        </View>
      ))}
    </View>
  );
}

const DAY = 18;
const GAP = 7;

/**
 * The width holds exactly seven squares and the six gaps between them, 7 * 18 + 6 * 7 = 168, so
 * the eighth wraps and a row is a week. `DAY` and `GAP` can change freely, as the width follows
 * them.
 */
const styles = StyleSheet.create({
  days: {
    flexDirection: "row",
    flexWrap: "wrap",
    gap: GAP,
    marginVertical: Spacing.three,
    width: 7 * DAY + 6 * GAP,
  },
  day: { backgroundColor: "rgba(255,255,255,0.18)", borderRadius: 6, height: DAY, width: DAY },
  lit: { backgroundColor: WHITE },
});
