/*
 * Builds a text button on PressableScale. The variant decides the fill through fillOf and the ink
 * through labelColorOf, while the size looks up height, corners, icon and font in SIZES. During
 * loading the button is blocked and a spinner lies over the unseen label. Props it does not know
 * are handed on to PressableScale.
 */
import { LinearGradient } from "expo-linear-gradient";
import { ActivityIndicator, type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import type { Color, Theme } from "./colors";
import { inkOn } from "./contrast";
import { Icon, type IconName } from "./Icon";
import { PressableScale, type PressableScaleProps } from "./PressableScale";
import { Fonts, Radius, Shadow, Spacing, useTheme } from "./theme";

export type ButtonVariant = "primary" | "secondary" | "ghost" | "danger";

/**
 * Children are left out because the content is built from title and icon. A plain boolean replaces
 * the inherited disabled, as it is combined with loading.
 */
interface ButtonProps extends Omit<PressableScaleProps, "children" | "disabled"> {
  title: string;
  variant?: ButtonVariant;
  size?: keyof typeof SIZES;
  icon?: IconName;
  loading?: boolean;
  disabled?: boolean;
  labelColor?: Color;
  style?: StyleProp<ViewStyle>;
}

/**
 * Heights are minimums: a label that wraps or a large system text makes the button grow instead of
 * being cut off.
 */
const SIZES = {
  md: { minHeight: 48, borderRadius: Radius.md, icon: 18, label: 16 },
  lg: { minHeight: 56, borderRadius: Radius.lg, icon: 20, label: 17 },
};
/**
 * A change of loading gives the label's view a new key and so mounts it anew. Entering animations
 * run only on mounting, and this is what makes the label fade back in after loading.
 */
const FADE_MS = 120;

export function Button({
  title,
  variant = "primary",
  size = "md",
  icon,
  loading = false,
  disabled = false,
  labelColor,
  style,
  ...pressable
}: ButtonProps) {
  const theme = useTheme();
  const { minHeight, borderRadius, icon: iconSize, label: fontSize } = SIZES[size];
  // Loading blocks presses as disabled does, so a second tap cannot start the same action while it
  // runs. Screen readers can tell the two apart by busy.
  const isBlocked = disabled || loading;
  // Shared by icon, label and spinner; a labelColor from the caller wins over the variant's.
  const color = labelColor ?? labelColorOf(variant, theme);

  // The order of props matters: the caller's come after role, state and haptic and can replace
  // them, but not disabled, which was taken out above. The caller's style is merged last.
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ disabled: isBlocked, busy: loading }}
      disabled={isBlocked}
      haptic="light"
      {...pressable}
      style={[
        styles.button,
        { minHeight, borderRadius, backgroundColor: fillOf(variant, theme), opacity: isBlocked ? 0.55 : 1 },
        variant === "primary" && { ...Shadow.glow, shadowColor: theme.accent },
        style,
      ]}
    >
      {variant === "primary" && (
        <LinearGradient
          colors={[theme.gradientStart, theme.gradientEnd]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 1 }}
          style={StyleSheet.absoluteFill}
        />
      )}
      {/* While loading the label stays, unseen: it keeps the button's width, and its name for screen readers. */}
      <Animated.View
        key={loading ? "hidden" : "shown"}
        entering={loading ? undefined : FadeIn.duration(FADE_MS)}
        style={[styles.content, loading && styles.hidden]}
      >
        {icon && <Icon name={icon} size={iconSize} color={color} />}
        <Text style={[styles.label, { color, fontSize }]}>{title}</Text>
      </Animated.View>
      {loading && (
        <Animated.View
          entering={FadeIn.duration(FADE_MS)}
          exiting={FadeOut.duration(FADE_MS)}
          style={[StyleSheet.absoluteFill, styles.spinner]}
        >
          <View aria-hidden>
            <ActivityIndicator color={color} />
          </View>
        </Animated.View>
      )}
    </PressableScale>
  );
}

/**
 * Undefined for primary, whose gradient is a layer of its own, and for ghost, which has no fill.
 */
function fillOf(variant: ButtonVariant, theme: Theme): Color | undefined {
  if (variant === "secondary") return theme.surface;
  if (variant === "danger") return theme.danger;
  return undefined;
}

/**
 * For primary and danger the ink is chosen against the colour beneath it; gradientStart stands for
 * the whole gradient.
 */
function labelColorOf(variant: ButtonVariant, theme: Theme): Color {
  if (variant === "secondary") return theme.text;
  if (variant === "ghost") return theme.accent;
  return inkOn(variant === "danger" ? theme.danger : theme.gradientStart);
}

const styles = StyleSheet.create({
  button: {
    alignItems: "center",
    justifyContent: "center",
    overflow: "hidden",
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.two,
  },
  content: { alignItems: "center", flexDirection: "row", gap: Spacing.two, justifyContent: "center" },
  hidden: { opacity: 0 },
  label: { flexShrink: 1, fontFamily: Fonts.semibold, letterSpacing: 0.1, textAlign: "center" },
  spinner: { alignItems: "center", justifyContent: "center" },
});
