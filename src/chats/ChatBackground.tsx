/*
 * Draws a chat's wallpaper as a layer that fades in over 260 ms, takes no touches and is hidden
 * from screen readers; without a wallpaper it draws nothing.
 */
import { Image } from "expo-image";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import type { Wallpaper } from "../ui/art";

/**
 * Laid over the picture by the wallpaper's `tone`, with `dim` as its opacity: 0.3 lets 70% of the
 * picture through, and 0 leaves the veil out.
 */
const VEIL = { dark: "#05070F", light: "#FFFFFF" };

/** Fills what it stands in. The messages come after it. */
export function ChatBackground({ wallpaper }: { wallpaper: Wallpaper | null }) {
  if (!wallpaper) return null;
  const { source, tone, dim } = wallpaper;
  return (
    <Animated.View
      aria-hidden
      entering={FadeIn.duration(260)}
      importantForAccessibility="no-hide-descendants"
      style={[StyleSheet.absoluteFill, styles.layer]}
    >
      <Image source={source} contentFit="cover" style={StyleSheet.absoluteFill} />
      {dim > 0 && <View style={[StyleSheet.absoluteFill, { backgroundColor: VEIL[tone], opacity: dim }]} />}
    </Animated.View>
  );
}

const styles = StyleSheet.create({ layer: { overflow: "hidden", pointerEvents: "none" } });
