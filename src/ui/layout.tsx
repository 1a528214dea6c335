import type { ReactNode } from "react";
import { type StyleProp, View, type ViewStyle } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { Scheme } from "./colors";
import { Spacing, useTheme } from "./theme";

/** A bottom inset from here on is a bar of navigation buttons; below it, gestures or nothing. */
export const BUTTON_BAR = 40;

/** How much to leave free at the foot of the screen: `minimum`, or what clears the phone's navigation. */
export function useBottomSpace(minimum: number = Spacing.three): number {
  const { bottom } = useSafeAreaInsets();
  return bottom >= BUTTON_BAR ? bottom + Spacing.two : Math.max(bottom, minimum);
}

interface GlassProps {
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  scheme?: Scheme;
}

/** The panel behind floating controls. Nearly opaque: a live blur costs frames on small phones. */
export function Glass({ children, style, scheme }: GlassProps) {
  const theme = useTheme(scheme);
  return <View style={[{ backgroundColor: theme.glassSolid, overflow: "hidden" }, style]}>{children}</View>;
}

/** Marks what belongs above the screens; it draws its children where they are. */
export function TopLayer({ children }: { children?: ReactNode }) {
  return children;
}
