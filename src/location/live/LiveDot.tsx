/*
 * Draws a solid dot over a halo whose size and fading both follow the phase from usePulse.
 */
import { View } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { useTheme } from "../../ui/theme";
import { usePulse } from "./usePulse";

const WAVE_MS = 1600;

/** Something is live: the dot beats a few times when it comes into view. */
export function LiveDot({ size = 10 }: { size?: number }) {
  const theme = useTheme();
  const phase = usePulse(WAVE_MS);
  // At phase 0 the halo has the dot's size and is hidden behind it; at 1 it is 2.6 times as wide
  // and fully transparent.
  const halo = useAnimatedStyle(() => ({
    opacity: 0.6 * (1 - phase.value),
    transform: [{ scale: 1 + 1.6 * phase.value }],
  }));
  const circle = { backgroundColor: theme.online, borderRadius: size / 2, height: size, width: size };
  return (
    <View style={{ height: size, width: size }}>
      <Animated.View style={[circle, { position: "absolute" }, halo]} />
      <View style={circle} />
    </View>
  );
}
