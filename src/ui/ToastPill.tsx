/*
 * Draws the toast store's current message as a floating pill, and nothing while there is none. The
 * text is also the key of the animated view, so a different message enters as a new pill while the
 * same text again leaves the old one standing.
 */
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeInDown, FadeOutDown } from "react-native-reanimated";
import { Icon } from "./Icon";
import { Glass, useBottomSpace } from "./layout";
import { Fonts, Radius, Shadow, Spacing, useTheme } from "./theme";
import { useToastStore } from "./toast";

/**
 * `color` names a theme colour and is looked up at render, so it follows scheme and accent.
 */
const LOOKS = {
  info: { icon: "information-circle", color: "accent" },
  success: { icon: "checkmark-circle", color: "success" },
  error: { icon: "alert-circle", color: "danger" },
} as const;

const ABOVE_NAVIGATION = 64;

/** What is told in passing. */
export function ToastPill() {
  const theme = useTheme();
  const message = useToastStore((toast) => toast.message);
  const { icon, color } = LOOKS[useToastStore((toast) => toast.kind)];
  const buttons = useToastStore((toast) => toast.below?.height ?? 0);
  // The higher of two positions: if the first sum is 98, buttons of 120 lift the pill to 120, and
  // a height of 0 leaves it at 98.
  const bottom = Math.max(useBottomSpace(Spacing.three) + ABOVE_NAVIGATION, buttons);

  // Stays below the hooks, which must run in the same order on each render.
  if (!message) return null;
  return (
    <View style={[styles.host, { bottom }]}>
      <Animated.View
        key={message}
        entering={FadeInDown.springify().damping(18)}
        exiting={FadeOutDown.duration(180)}
        style={[styles.pill, { ...Shadow.soft, borderColor: theme.border, shadowColor: theme.shadow }]}
      >
        <Glass style={StyleSheet.absoluteFill} />
        <Icon name={icon} size={18} color={theme[color]} />
        <Text style={[styles.message, { color: theme.text }]}>{message}</Text>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  host: { alignItems: "center", left: 0, pointerEvents: "none", position: "absolute", right: 0 },
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.two,
    maxWidth: "86%",
    overflow: "hidden",
    paddingHorizontal: Spacing.three,
    paddingVertical: 10,
  },
  message: { flexShrink: 1, fontFamily: Fonts.medium, fontSize: 14 },
});
