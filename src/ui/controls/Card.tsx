/*
 * Draws a bordered surface around its children, as a plain view or, given `onPress`, as a button
 * that shrinks slightly when pressed.
 */
import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { PressableScale } from "../PressableScale";
import { Radius, Spacing, useTheme } from "../theme";

interface CardProps {
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  /** Makes the whole card a button. */
  onPress?: () => void;
  /**
   * False drops the gap between children along with the padding, for content that reaches the
   * edges.
   */
  padded?: boolean;
}

/** The surface that holds settings and details that belong together. */
export function Card({ children, style, onPress, padded = true }: CardProps) {
  const theme = useTheme();
  // Later entries win, so a caller's `style` can replace the theme's border, as `NudgeCard` does.
  const look = [
    styles.card,
    { backgroundColor: theme.surface, borderColor: theme.border },
    padded && styles.padded,
    style,
  ];
  if (!onPress) return <View style={look}>{children}</View>;
  return (
    <PressableScale accessibilityRole="button" onPress={onPress} scaleTo={0.985} style={look}>
      {children}
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  card: { borderRadius: Radius.lg, borderWidth: StyleSheet.hairlineWidth, overflow: "hidden" },
  padded: { gap: Spacing.two, padding: Spacing.three },
});
