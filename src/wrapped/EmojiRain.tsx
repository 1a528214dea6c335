/*
 * Scatters the chat's top emoji at fixed places over the window and lets them rise while the slide
 * lasts. The places come from a table and the emoji from the year's stats, taken in turn. All of
 * them sit in one animated view, so a single style moves them together.
 */
import { StyleSheet, Text } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { partOver, type SlideTime } from "../ui/ProgressBars";
import { Fonts } from "../ui/theme";
import { useReduceMotion } from "../ui/useReduceMotion";
import { useWrappedYear } from "./wrappedYear";

/** In percent of the window, with the size in points and the tilt in degrees. */
const DROPS = [
  [6, 12, 44, -14],
  [34, 8, 30, 10],
  [66, 14, 38, 18],
  [84, 24, 52, -8],
  [14, 27, 32, 16],
  [89, 47.5, 34, 12],
  [3, 47, 48, 8],
  [82, 75, 42, -16],
  [5, 74, 36, -10],
  [34, 81, 50, 14],
  [62, 87, 34, -12],
  [8, 88, 46, 12],
  [86, 90, 40, 8],
  [40, 97, 30, -8],
] as const;
/**
 * In points, over the whole slide: halfway through, the emoji are 35 higher.
 */
const DISTANCE = 70;

/** The chat's emoji, rising behind the one on top. */
export function EmojiRain({ index, position }: SlideTime) {
  const { topEmojis } = useWrappedYear().stats;
  const isStill = useReduceMotion();
  // Upwards is negative. With reduced motion they stay in their places.
  const rising = useAnimatedStyle(() => ({
    transform: [{ translateY: isStill ? 0 : -DISTANCE * partOver(position.value, index) }],
  }));
  // With three top emoji, the first is at places 0, 3, 6 and so on. There must be at least one, or
  // the remainder is NaN. The distance from the top serves as the key, so no two places may share
  // it.
  return (
    <Animated.View style={[StyleSheet.absoluteFill, rising]}>
      {DROPS.map(([left, top, fontSize, tilt], drop) => (
        <Text
          key={top}
          allowFontScaling={false}
          style={[
            styles.drop,
            { left: `${left}%`, top: `${top}%`, fontSize, transform: [{ rotate: `${tilt}deg` }] },
          ]}
        >
          {topEmojis[drop % topEmojis.length].emoji}
        </Text>
      ))}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  drop: { fontFamily: Fonts.emoji, opacity: 0.32, position: "absolute" },
});
