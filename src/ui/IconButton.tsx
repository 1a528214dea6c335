/*
 * Draws a round button with one icon on top of PressableScale, which brings the press animation
 * and the haptics. The variant decides three things in separate places: the background and shadow
 * in lookOf, the colour of the icon in glyphColorOf, and an extra layer behind the icon for glass
 * and accent. A button drawn smaller than a finger needs gets a wider touch area instead of a
 * larger circle.
 */
import { LinearGradient } from "expo-linear-gradient";
import { type Insets, type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import type { Color, Theme } from "./colors";
import { inkOn } from "./contrast";
import type { HapticKind } from "./haptics";
import { Icon, type IconName } from "./Icon";
import { Glass } from "./layout";
import { PressableScale } from "./PressableScale";
import { Shadow, useTheme } from "./theme";

type Variant = "surface" | "glass" | "plain" | "accent" | "danger";

interface IconButtonProps {
  icon: IconName;
  onPress?: () => void;
  /** Its diameter. */
  size?: number;
  /**
   * Half the diameter unless given: 22 for the default size of 44.
   */
  iconSize?: number;
  variant?: Variant;
  /**
   * Wins over the icon colour that belongs to the variant.
   */
  color?: Color;
  haptic?: HapticKind;
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
  disabled?: boolean;
}

/** Fingers need this much, however small the button is drawn. */
const LEAST_TARGET = 44;

export function IconButton({
  icon,
  onPress,
  size = LEAST_TARGET,
  iconSize = Math.round(size * 0.5),
  variant = "surface",
  color,
  haptic = "light",
  accessibilityLabel,
  style,
  disabled = false,
}: IconButtonProps) {
  // In the style list below, later entries win, so the caller's style can override the circle, the
  // look and the dimming. PressableScale reads the opacity from that same list, which is how a
  // disabled button stays at 0.5.
  const theme = useTheme();
  const circle = { width: size, height: size, borderRadius: size / 2 };
  // Each fill is cut to the circle by itself: a button that clips would lose the touches around its edge.
  const fill = [StyleSheet.absoluteFill, { borderRadius: size / 2 }];
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      haptic={haptic}
      hitSlop={hitSlopFor(size)}
      onPress={onPress}
      scaleTo={0.92}
      style={[styles.button, circle, lookOf(variant, theme), disabled && styles.disabled, style]}
    >
      {variant === "glass" && <Glass style={fill} />}
      {variant === "accent" && (
        <LinearGradient
          colors={[theme.gradientStart, theme.gradientEnd]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 1 }}
          style={fill}
        />
      )}
      <Icon name={icon} size={iconSize} color={color ?? glyphColorOf(variant, theme)} />
    </PressableScale>
  );
}

/**
 * Undefined for plain, which has no background, and for accent, whose gradient is a layer of its
 * own. Surface also replaces the transparent border that each button has; the border is there in
 * all variants, so they keep the same measurements.
 */
function lookOf(variant: Variant, theme: Theme): ViewStyle | undefined {
  const shadow = { ...Shadow.soft, shadowColor: theme.shadow };
  if (variant === "surface") return { backgroundColor: theme.surface, borderColor: theme.border, ...shadow };
  if (variant === "glass") return shadow;
  if (variant === "danger") return { backgroundColor: theme.danger };
  return undefined;
}

/**
 * The icon on the accent gradient is matched to the starting colour alone, so a theme whose two
 * gradient colours differ much in brightness needs a look at the other end.
 */
function glyphColorOf(variant: Variant, theme: Theme): Color {
  if (variant === "accent") return inkOn(theme.gradientStart);
  if (variant === "danger") return inkOn(theme.danger);
  return variant === "plain" ? theme.accent : theme.text;
}

/**
 * How far touches reach beyond each side. A size of 32 lacks 6 on each side; the hairline lifts
 * that above 6 and rounding up makes it 7. From 44 on there is nothing to add, and the result is
 * undefined, so PressableScale puts in no TouchMargin.
 */
function hitSlopFor(size: number): Insets | undefined {
  // Browsers count from inside the border.
  const missing = Math.ceil((LEAST_TARGET - size) / 2 + StyleSheet.hairlineWidth);
  return size < LEAST_TARGET ? { top: missing, bottom: missing, left: missing, right: missing } : undefined;
}

const styles = StyleSheet.create({
  button: {
    alignItems: "center",
    borderColor: "transparent",
    borderWidth: StyleSheet.hairlineWidth,
    justifyContent: "center",
  },
  disabled: { opacity: 0.5 },
});
