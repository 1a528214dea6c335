/*
 * Draws placeholder blocks with a band of light sweeping across them, and a ready-made row of a
 * circle and two lines. Skeleton clips the band to its rounded corners and leaves it out while
 * useReduceMotion returns true. Each block runs a sweep of its own.
 */
import { LinearGradient } from "expo-linear-gradient";
import { useEffect } from "react";
import { type DimensionValue, type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { useTheme } from "../theme";
import { useReduceMotion } from "../useReduceMotion";

interface SkeletonProps {
  width: DimensionValue;
  height: DimensionValue;
  radius?: number;
  style?: StyleProp<ViewStyle>;
}

/** Stands for something that still loads. */
export function Skeleton({ width, height, radius = 8, style }: SkeletonProps) {
  const theme = useTheme();
  const isStill = useReduceMotion();
  return (
    <View
      aria-hidden
      style={[
        { width, height, borderRadius: radius, backgroundColor: theme.surfaceRaised },
        styles.block,
        style,
      ]}
    >
      {!isStill && <Sheen />}
    </View>
  );
}

/**
 * The band moves from -240 to 240, so in a block up to 240 wide it is out of sight at both ends
 * and its jump back is not seen.
 */
const SHEEN_WIDTH = 240;
const SWEEP = { duration: 1400, easing: Easing.inOut(Easing.quad) };

function Sheen() {
  // The pattern below needs a colour that ends in its alpha and a bracket: "rgba(9, 9, 9, 0.2)"
  // becomes "rgba(9, 9, 9, 0)". Another form, such as hex, stays unchanged.
  const { glass } = useTheme();
  // Phones blend towards "transparent" through grey, since that is a black.
  const clear = glass.replace(/[\d.]+\)$/, "0)");
  const sweep = useSharedValue(-1);
  useEffect(() => {
    // The last -1 repeats without end; each round starts over from the left instead of running
    // back.
    sweep.value = withRepeat(withTiming(1, SWEEP), -1);
  }, [sweep]);
  const moving = useAnimatedStyle(() => ({ transform: [{ translateX: sweep.value * SHEEN_WIDTH }] }));
  return (
    <Animated.View style={[styles.sheen, moving]}>
      <LinearGradient
        colors={[clear, glass, clear]}
        start={{ x: 0, y: 0.5 }}
        end={{ x: 1, y: 0.5 }}
        style={styles.fill}
      />
    </Animated.View>
  );
}

/** In the shape of a row of the chat list. */
export function SkeletonRow() {
  return (
    <View style={styles.row}>
      <Skeleton width={48} height={48} radius={24} />
      <View style={styles.lines}>
        <Skeleton width="55%" height={14} />
        <Skeleton width="80%" height={12} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { overflow: "hidden" },
  fill: { flex: 1 },
  sheen: { bottom: 0, left: 0, position: "absolute", top: 0, width: SHEEN_WIDTH },
  row: { alignItems: "center", flexDirection: "row", gap: 14, paddingHorizontal: 16, paddingVertical: 12 },
  lines: { flex: 1, gap: 8 },
});
