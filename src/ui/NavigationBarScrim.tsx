/*
 * Lays a gradient of the page's background over the foot of the screen, when the bottom inset is
 * at least as high as a button bar. It takes no touches, so what lies beneath can still be tapped.
 */
import { LinearGradient } from "expo-linear-gradient";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { BUTTON_BAR } from "./layout";
import { Spacing, useTheme } from "./theme";

/** Veils what scrolls under a bar of navigation buttons; gestures need none. */
export function NavigationBarScrim() {
  // Must be a six-digit hex colour, because the opacity is appended to it as two more digits.
  const { background } = useTheme();
  const { bottom } = useSafeAreaInsets();
  if (bottom < BUTTON_BAR) return null;
  // The veil starts Spacing.three above the bar. The middle stop falls on the bar's upper edge, so
  // the colour is nearly full before the buttons begin.
  const height = bottom + Spacing.three;
  return (
    <LinearGradient
      colors={[`${background}00`, `${background}E6`, background]}
      locations={[0, Spacing.three / height, 1]}
      style={{ bottom: 0, height, left: 0, pointerEvents: "none", position: "absolute", right: 0 }}
    />
  );
}
