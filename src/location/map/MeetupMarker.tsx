/*
 * Draws a meetup as a flag on a stem below a label with its title and time. It pulses while the
 * meetup is less than an hour away, before or after. The label counts those who said they are
 * there, and the faces beside the flag are friends found there by position, so the two can differ.
 */
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { meetupWhen } from "../../foundation/rules/meetupRules";
import { Gradient } from "../../platform/Gradient";
import { Icon } from "../../ui/Icon";
import { Brand, Fonts, Shadow, useTheme } from "../../ui/theme";
import { AvatarStack, type Face } from "../live/AvatarStack";
import { usePulse } from "../live/usePulse";
import { PulseDisc, useSelectedStyle } from "./markerParts";

interface MeetupMarkerProps {
  title: string;
  /**
   * In milliseconds, on the same clock as `now`.
   */
  at: number;
  now: number;
  selected: boolean;
  /** How many said that they are there. */
  arrived: number;
  /** Friends whose positions are. */
  people?: Face[];
}

const NEAR_MS = 3_600_000;
const WAVE_MS = 2000;
const HEAD = 42;
/**
 * One shared list, so leaving out `people` doesn't create a new array at each render.
 */
const NOBODY: Face[] = [];

/**
 * Memoized on all props by identity, so a new `people` array or a later `now` draws it again.
 */
export const MeetupMarker = memo(function MeetupMarker(marker: MeetupMarkerProps) {
  const { title, at, now, selected, arrived, people = NOBODY } = marker;
  const theme = useTheme();
  // Applied to the flag, stem and faces alone; the label lies outside the animated view and keeps
  // its size.
  const growing = useSelectedStyle(selected, 1.15);
  // A meetup 59 minutes ahead or 59 minutes past pulses, one exactly 60 minutes off doesn't. No
  // cause is passed, so a later `now` within that time doesn't begin the waves again.
  const phase = usePulse(WAVE_MS, Math.abs(at - now) < NEAR_MS);
  // The disc comes before the head and so lies behind it. It is given the head's size, which makes
  // the waves start from its edge.
  return (
    <View style={styles.marker}>
      <View style={[styles.label, { backgroundColor: theme.surface }]}>
        <Text allowFontScaling={false} numberOfLines={1} style={[styles.title, { color: theme.text }]}>
          {title}
        </Text>
        <Text
          allowFontScaling={false}
          numberOfLines={1}
          style={[styles.when, { color: theme.textSecondary }]}
        >
          {meetupWhen(at, now)}
          {arrived > 0 && t(" · {arrived} here", { arrived })}
        </Text>
      </View>
      <Animated.View style={[styles.pin, growing]}>
        <PulseDisc phase={phase} size={HEAD} color={Brand.cyan} opacity={0.55} growth={1.4} />
        <View style={[styles.head, { ...Shadow.soft, shadowColor: theme.shadow }]}>
          <Gradient colors={[Brand.cyan, "#5B4BFF"]} style={styles.fill}>
            <Icon name="flag" size={18} color="#FFFFFF" />
          </Gradient>
        </View>
        <View style={styles.stem} />
        {people.length > 0 && (
          <View style={styles.people}>
            <AvatarStack users={people} size={20} />
          </View>
        )}
      </Animated.View>
    </View>
  );
});

/**
 * Half of HEAD as the radius makes the head round, and `fill` clips the gradient to the same
 * circle. The faces are positioned absolutely, so they don't push the flag off its place, and they
 * take no touches of their own.
 */
const styles = StyleSheet.create({
  marker: { alignItems: "center" },
  label: {
    alignItems: "center",
    borderColor: Brand.cyan,
    borderRadius: 12,
    borderWidth: 1,
    marginBottom: 4,
    maxWidth: 150,
    paddingHorizontal: 10,
    paddingVertical: 4,
  },
  title: { fontFamily: Fonts.semibold, fontSize: 12, lineHeight: 16 },
  when: { fontFamily: Fonts.medium, fontSize: 11, lineHeight: 14 },
  pin: { alignItems: "center" },
  head: { borderColor: "#FFFFFF", borderRadius: HEAD / 2, borderWidth: 3, height: HEAD, width: HEAD },
  fill: {
    alignItems: "center",
    borderRadius: HEAD / 2,
    flex: 1,
    justifyContent: "center",
    overflow: "hidden",
  },
  stem: { backgroundColor: "#FFFFFF", height: 10, width: 3 },
  people: { left: 30, pointerEvents: "none", position: "absolute", top: 20 },
});
