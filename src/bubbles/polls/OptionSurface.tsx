/*
 * Wraps an option's content in a native pressable that takes its state from `onPress`: without one
 * it is disabled, is announced as such, and its own long press doesn't fire either.
 */
import { Pressable } from "react-native";
import { LONG_PRESS_MS } from "../rowRules";
import type { OptionSurfaceProps } from "./optionProps";

/** What is touched to vote for an option. */
export function OptionSurface({ label, isChosen, onPress, onHold, style, children }: OptionSurfaceProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: isChosen, disabled: !onPress }}
      accessibilityLabel={label}
      disabled={!onPress}
      delayLongPress={LONG_PRESS_MS}
      onPress={onPress}
      onLongPress={onHold}
      style={({ pressed }) => [style, pressed && { opacity: 0.85 }]}
    >
      {children}
    </Pressable>
  );
}
