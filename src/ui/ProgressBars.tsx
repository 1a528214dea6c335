import { StyleSheet, View } from "react-native";
import Animated, { type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import { Spacing } from "./theme";

export interface SlideTime {
  /** Of the shown slide. */
  index: number;
  /**
   * How far the story is: 2.5 in the middle of slide 2. One value for all of it, since a slide is drawn before its
   * time begins, and would show for a moment how far the one before had come.
   */
  position: SharedValue<number>;
}

interface ProgressBarsProps extends SlideTime {
  count: number;
}

/** One for each slide. */
export function ProgressBars({ count, index, position }: ProgressBarsProps) {
  return (
    <View aria-hidden style={styles.bars}>
      {Array.from({ length: count }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a slide is its place
        <ProgressBar key={place} {...{ place, index, position }} />
      ))}
    </View>
  );
}

export function ProgressBar({ place, index, position }: SlideTime & { place: number }) {
  return (
    <View style={styles.track}>
      {place < index && <View style={styles.fill} />}
      {place === index && <RunningFill index={index} position={position} />}
    </View>
  );
}

function RunningFill({ index, position }: SlideTime) {
  const fill = useAnimatedStyle(() => ({ width: `${partOver(position.value, index) * 100}%` }));
  return <Animated.View style={[styles.fill, fill]} />;
}

/** How much of a slide's time is over, from 0 to 1. */
export function partOver(position: number, index: number): number {
  "worklet";
  return Math.min(1, Math.max(0, position - index));
}

const styles = StyleSheet.create({
  bars: { flexDirection: "row", gap: Spacing.one },
  track: {
    backgroundColor: "rgba(255,255,255,0.3)",
    borderRadius: 2,
    flex: 1,
    height: 3,
    overflow: "hidden",
  },
  fill: { backgroundColor: "#FFFFFF", height: "100%" },
});
