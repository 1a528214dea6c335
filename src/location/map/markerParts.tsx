/*
 * Moves map markers through shared values, so a beat or a selection needs no render for each
 * frame. The spring belongs to the marker itself, while the pulse follows a phase that its owner
 * drives.
 */
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from "react-native-reanimated";
import type { Color } from "../../ui/colors";
import { Springs } from "../../ui/theme";

/** A marker grows a little while it is selected. */
export function useSelectedStyle(isSelected: boolean, largest: number) {
  const scale = useSharedValue(1);
  useEffect(() => {
    scale.value = withSpring(isSelected ? largest : 1, Springs.bouncy);
  }, [isSelected, largest, scale]);
  return useAnimatedStyle(() => ({ transform: [{ scale: scale.value }] }));
}

interface PulseDiscProps {
  phase: SharedValue<number>;
  size: number;
  color: Color;
  opacity: number;
  /** How much it grows. */
  growth: number;
}

/** Hides behind the marker until it beats. */
export function PulseDisc({ phase, size, color, opacity, growth }: PulseDiscProps) {
  // Phase 0 is full opacity at the marker's size, 1 is invisible and largest. With growth 0.5,
  // phase 0.5 gives half the opacity and scale 1.25.
  const beating = useAnimatedStyle(() => ({
    opacity: opacity * (1 - phase.value),
    transform: [{ scale: 1 + growth * phase.value }],
  }));
  const circle = { backgroundColor: color, borderRadius: size / 2, height: size, width: size };
  return <Animated.View style={[styles.disc, circle, beating]} />;
}

/**
 * Out of the layout, so the disc doesn't push the marker aside.
 */
const styles = StyleSheet.create({ disc: { position: "absolute", top: 0 } });
