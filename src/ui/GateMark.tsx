/*
 * Shows a gradient badge from which a ring spreads and fades three times. One shared value from 0
 * to 1 drives both the size and the opacity of the ring; with reduced motion it stands at 1 from
 * the start, where the ring can't be seen.
 */
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { GradientMark } from "./GradientMark";
import type { IconName } from "./Icon";
import { useTheme } from "./theme";
import { useReduceMotion } from "./useReduceMotion";

const RIPPLE_MS = 2600;
const RIPPLES = 3;

export function GateMark({ icon }: { icon: IconName }) {
  const theme = useTheme();
  const isStill = useReduceMotion();
  const progress = useSharedValue(isStill ? 1 : 0);

  // Without reversing, each ripple starts again from the badge, and the last one ends at 1 after
  // 7.8 seconds, leaving no ring behind. If reduced motion is turned on midway, the plain 1
  // cancels the rest.
  useEffect(() => {
    if (isStill) progress.value = 1;
    else
      progress.value = withRepeat(
        withTiming(1, { duration: RIPPLE_MS, easing: Easing.out(Easing.quad) }),
        RIPPLES,
      );
  }, [isStill, progress]);

  // At 0 the ring is as large as the badge, 84 points, with an opacity of 0.45; at 0.5 it measures
  // 105 with 0.225; at 1 it measures 126 with 0.
  const ripple = useAnimatedStyle(() => ({
    opacity: 0.45 * (1 - progress.value),
    transform: [{ scale: 1 + 0.5 * progress.value }],
  }));

  return (
    <View style={styles.space}>
      <Animated.View style={[styles.ring, { borderColor: theme.accent }, ripple]} />
      <GradientMark icon={icon} />
    </View>
  );
}

const styles = StyleSheet.create({
  space: { alignItems: "center", height: 120, justifyContent: "center", width: 120 },
  ring: { borderRadius: 30, borderWidth: 2, height: 84, position: "absolute", width: 84 },
});
