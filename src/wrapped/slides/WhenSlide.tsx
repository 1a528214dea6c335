/*
 * Tells when the chat is busiest: the hour in words at the centre of a 24-hour dial, with the
 * weekday below. The dial and the words get the same `hour`, so the marked tick and the text
 * agree. The dial is hidden from screen readers, which have the words.
 */
import { StyleSheet, View } from "react-native";
import Svg, { Line } from "react-native-svg";
import { t } from "../../foundation/i18n";
import { Spacing } from "../../ui/theme";
import { In } from "../motion";
import { hourWords, onWeekdays } from "../wording";
import { Body, Figure, Kicker, Title, WHITE } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function WhenSlide() {
  const { stats, title } = useWrappedYear();
  // Tested with `??` because 0 is a real hour, midnight. A missing hour falls back to that same 0.
  const hour = stats.busiestHour ?? 0;
  return (
    <>
      <Kicker>{t("Rush hour")}</Kicker>
      <In delay={150} style={styles.dial}>
        <Dial hour={hour} />
        <View style={styles.hour}>
          <Figure text={hourWords(hour)} />
        </View>
      </In>
      <In delay={350} style={styles.words}>
        <Title>{onWeekdays(stats.busiestWeekday ?? 0)}</Title>
        <Body>{t("That is when {title} comes alive.", { title })}</Body>
      </In>
    </>
  );
}

/**
 * The `viewBox` runs from -132 to 132, half of this size to either side, which puts the origin at
 * the centre. Changing only this number scales the drawing.
 */
const SIZE = 264;
const TICKS = Array.from({ length: 24 }, (_, hour) => hour);

/** The day as a dial with midnight at the top, and one hour on it marked. */
function Dial({ hour }: { hour: number }) {
  return (
    <View aria-hidden style={StyleSheet.absoluteFill}>
      <Svg width={SIZE} height={SIZE} viewBox="-132 -132 264 264">
        {TICKS.map((tick) => {
          // Every tick is drawn upright above the centre, where y is negative, and then turned by
          // 15 degrees an hour: 6 points right at 90, 18 points left at 270. Those at 0, 6, 12 and
          // 18 reach further in, to 108 instead of 114, and the marked one is longer than either.
          const isMarked = tick === hour;
          return (
            <Line
              key={tick}
              x1={0}
              x2={0}
              y1={isMarked ? -130 : -124}
              y2={isMarked ? -98 : tick % 6 === 0 ? -108 : -114}
              stroke={WHITE}
              strokeLinecap="round"
              strokeOpacity={isMarked ? 1 : 0.45}
              strokeWidth={isMarked ? 10 : 3}
              transform={`rotate(${tick * 15})`}
            />
          );
        })}
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  dial: { height: SIZE, justifyContent: "center", marginVertical: Spacing.three, width: SIZE },
  hour: { paddingHorizontal: 40 },
  words: { gap: Spacing.two },
});
