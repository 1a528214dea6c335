/*
 * Holds the building blocks for the small rounded labels over a call. A row lays them out centred
 * and wraps them onto further lines, and a pill is either a plain holder or one large button.
 * Inside, the text gives way when space is short, while the word for the action keeps its size.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeInDown, FadeOut } from "react-native-reanimated";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Radius, Spacing } from "../../ui/theme";

/**
 * A least height, so larger text can stretch the pill. With the button's 4 of extra touch area on
 * each side it comes to 44.
 */
const HEIGHT = 36;

/** A line of pills above the controls. */
export function PillRow({ children }: { children: ReactNode }) {
  return (
    <Animated.View entering={FadeInDown.duration(180)} exiting={FadeOut.duration(120)} style={styles.row}>
      {children}
    </Animated.View>
  );
}

/**
 * Not pressable itself, so it can hold several buttons of its own.
 */
export function Pill({ children }: { children: ReactNode }) {
  return <View style={styles.pill}>{children}</View>;
}

/**
 * Kept to one line and allowed to shrink: a long name is cut off before it pushes out the actions
 * beside it.
 */
export function PillText({ children }: { children: string }) {
  return (
    <Text numberOfLines={1} style={styles.text}>
      {children}
    </Text>
  );
}

interface PillButtonProps {
  /**
   * Read out by screen readers in place of the texts inside.
   */
  label: string;
  onPress: () => void;
  children: ReactNode;
}

/** A whole pill to press. */
export function PillButton({ label, onPress, children }: PillButtonProps) {
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={label}
      haptic="selection"
      hitSlop={4}
      onPress={onPress}
      style={styles.pill}
    >
      {children}
    </PressableScale>
  );
}

/** What a press does. */
export function ActionWord({ children }: { children: string }) {
  return <Text style={styles.action}>{children}</Text>;
}

/**
 * The row ignores touches on its gaps, so they reach what is behind it.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    flexWrap: "wrap",
    gap: Spacing.two,
    justifyContent: "center",
    pointerEvents: "box-none",
  },
  pill: {
    alignItems: "center",
    backgroundColor: "rgba(17,23,40,0.85)",
    borderColor: "rgba(255,255,255,0.18)",
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.two,
    maxWidth: "100%",
    minHeight: HEIGHT,
    paddingHorizontal: 14,
  },
  text: { color: "#FFFFFF", flexShrink: 1, fontFamily: Fonts.medium, fontSize: 13 },
  action: { color: "#FFC857", fontFamily: Fonts.semibold, fontSize: 13 },
});
