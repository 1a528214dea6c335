/*
 * Draws three dots that hop one after another, each driven by a shared value between 0 and 1. They
 * rest when motion is reduced or the dots are off screen.
 */
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withRepeat,
  withSequence,
  withTiming,
} from "react-native-reanimated";
import type { Color } from "../ui/colors";
import { useOnScreen } from "../ui/useOnScreen";
import { useReduceMotion } from "../ui/useReduceMotion";

interface TypingDotsProps {
  color: Color;
  /** Of one dot. */
  size?: number;
}

const STEP = { duration: 260 };
/** From one dot to the next. */
const LAG_MS = 140;

/** Somebody is typing. Still while nobody can see it. */
export function TypingDots({ color, size = 6 }: TypingDotsProps) {
  const isStill = useReduceMotion();
  const isMoving = useOnScreen() && !isStill;
  return (
    <View aria-hidden style={[styles.row, { gap: 0.7 * size }]}>
      {[0, 1, 2].map((place) => (
        <Dot key={place} color={color} size={size} delay={isMoving ? place * LAG_MS : null} />
      ))}
    </View>
  );
}

/** Without a delay it rests. */
function Dot({ color, size, delay }: { color: Color; size: number; delay: number | null }) {
  const lift = useSharedValue(0);
  useEffect(() => {
    // Up, down and a pause of 260 ms each make a round of 780 ms. The delay stands outside the
    // repeat, so it counts once and the dots stay 0, 140 and 280 ms apart.
    const hop = withSequence(withTiming(1, STEP), withTiming(0, STEP), withTiming(0, STEP));
    // The repeat has no end; assigning 0 is what stops it and puts the dot down.
    lift.value = delay === null ? 0 : withDelay(delay, withRepeat(hop, -1));
  }, [lift, delay]);

  // At the top a dot of size 6 is fully opaque and 4.2 higher; at rest its opacity is 0.55.
  const hopping = useAnimatedStyle(() => ({
    opacity: 0.55 + 0.45 * lift.value,
    transform: [{ translateY: -0.7 * size * lift.value }],
  }));
  return (
    <Animated.View
      style={[{ backgroundColor: color, borderRadius: size / 2, height: size, width: size }, hopping]}
    />
  );
}

/**
 * The fixed height leaves room for the hop: 6 + 4.2 = 10.2 fits into 14, so the row doesn't grow.
 */
const styles = StyleSheet.create({
  row: { alignItems: "flex-end", flexDirection: "row", height: 14 },
});
