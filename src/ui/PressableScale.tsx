/*
 * Wraps Pressable so that a press springs one shared value from 0 to 1 and a release springs it
 * back, while an animated style turns that value into scale and opacity. The handlers of the
 * caller run after the animation has been started. Other props go straight through to Pressable.
 */
import "../platform/pressKeys";
import "./pressables.css";
import type { ReactNode } from "react";
import {
  type GestureResponderEvent,
  Pressable,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  type ViewStyle,
} from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import { TouchMargin } from "../platform/TouchMargin";
import { type HapticKind, triggerHaptic } from "./haptics";
import { Springs } from "./theme";
import { useReduceMotion } from "./useReduceMotion";

/**
 * Pressable's function forms of style and children are left out: the resting opacity is read from
 * the style, which has to be plain for that.
 */
export interface PressableScaleProps extends Omit<PressableProps, "style" | "children"> {
  /** Size while pressed; 1 for a surface that only dims. */
  scaleTo?: number;
  dimTo?: number;
  haptic?: HapticKind;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

const AnimatedPressable = Animated.createAnimatedComponent(Pressable);

/** The surface under nearly everything that can be tapped: it shrinks and dims a little while pressed. */
export function PressableScale({
  scaleTo = 0.97,
  dimTo = 0.92,
  haptic,
  style,
  hitSlop,
  children,
  onPressIn,
  onPressOut,
  ...pressable
}: PressableScaleProps) {
  const pressed = useSharedValue(0);
  // The animated style comes last and replaces any opacity in the caller's style, so that opacity
  // has to be worked in: a button at 0.5 dims to 0.46 rather than jumping to 0.92.
  const restingOpacity = Number(StyleSheet.flatten(style)?.opacity ?? 1);
  // With reduced motion the surface keeps its size and only dims.
  const smallest = useReduceMotion() ? 1 : scaleTo;

  const pressedStyle = useAnimatedStyle(() => ({
    opacity: restingOpacity * (1 - (1 - dimTo) * pressed.value),
    transform: [{ scale: 1 - (1 - smallest) * pressed.value }],
  }));

  // The haptic comes as the finger goes down, so it is also felt when the press is then called
  // off.
  const pressIn = (event: GestureResponderEvent) => {
    pressed.value = withSpring(1, Springs.snappy);
    if (haptic) triggerHaptic(haptic);
    onPressIn?.(event);
  };
  const pressOut = (event: GestureResponderEvent) => {
    pressed.value = withSpring(0, Springs.snappy);
    onPressOut?.(event);
  };

  return (
    <AnimatedPressable
      {...pressable}
      hitSlop={hitSlop}
      onPressIn={pressIn}
      onPressOut={pressOut}
      style={[styles.surface, style, pressedStyle]}
    >
      {hitSlop != null && <TouchMargin size={hitSlop} />}
      {children}
    </AnimatedPressable>
  );
}

const styles = StyleSheet.create({
  // A mouse that slips while it presses would mark the label.
  surface: { userSelect: "none" },
});
