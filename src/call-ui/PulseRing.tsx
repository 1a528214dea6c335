import { type ReactNode, useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import type { Color } from "../ui/colors";
import { useReduceMotion } from "../ui/useReduceMotion";

interface PulseRingProps {
  active: boolean;
  color: Color;
  /** The diameter of what it goes around. */
  size: number;
  children?: ReactNode;
}

const WAVE = { duration: 1400, easing: Easing.out(Easing.quad) };
const BACK = { duration: 200 };
const BORDER = 3;

/** Somebody is being rung, or speaks: rings grow out of the picture and fade away. */
export function PulseRing({ active, color, size, children }: PulseRingProps) {
  const isStill = useReduceMotion();
  const progress = useSharedValue(0);
  useEffect(() => {
    cancelAnimation(progress);
    if (!active || isStill) {
      progress.value = withTiming(0, BACK);
      return;
    }
    progress.value = 0;
    progress.value = withRepeat(withTiming(1, WAVE), -1);
    return () => cancelAnimation(progress);
  }, [active, isStill, progress]);
  // One that stands still lies around the picture: behind it, nobody would see it.
  const least = isStill ? 1 + (2 * BORDER) / size : 1;
  const wave = useAnimatedStyle(() => ({
    opacity: active ? 0.55 * (1 - progress.value) : 0,
    transform: [{ scale: least + 0.45 * progress.value }],
  }));

  const circle = { borderRadius: size / 2, height: size, width: size };
  return (
    <View style={[circle, styles.box]}>
      <Animated.View style={[circle, styles.ring, { borderColor: color }, wave]} />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { alignItems: "center", justifyContent: "center" },
  ring: { borderWidth: BORDER, pointerEvents: "none", position: "absolute" },
});
