/*
 * Draws the bar behind an option and lets a spring move its width, which runs outside React's
 * rendering.
 */
import { useEffect } from "react";
import { StyleSheet } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import type { VoteBarProps } from "./optionProps";

const SPRING = { damping: 18, stiffness: 140 };

/** Grows behind an option as votes come in. Needs the message's id as its key. */
export function VoteBar({ share, color }: VoteBarProps) {
  // Starts at 0, so the bar also grows when it first appears, not only with later votes.
  const shown = useSharedValue(0);
  useEffect(() => {
    shown.value = withSpring(share, SPRING);
  }, [share, shown]);
  // A share of 0.5 comes to rest at 50% of the row.
  const growing = useAnimatedStyle(() => ({ width: `${Math.round(shown.value * 100)}%` }));
  return <Animated.View style={[styles.bar, { backgroundColor: color }, growing]} />;
}

const styles = StyleSheet.create({
  bar: { bottom: 0, left: 0, pointerEvents: "none", position: "absolute", top: 0 },
});
