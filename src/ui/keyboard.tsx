import { useEffect, useEffectEvent } from "react";
import Animated, {
  Easing,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { keyboard } from "../platform/keyboard";
import { useIsFrontWindow } from "./frontWindow";

const FALLBACK_MS = 220;

/** How far the keyboard stands above the phone's navigation area, moving with it; 0 while not `enabled`. */
export function useKeyboardHeight(enabled: boolean): SharedValue<number> {
  const height = useSharedValue(0);
  const { bottom } = useSafeAreaInsets();

  const isInFront = useIsFrontWindow();

  const follow = useEffectEvent((covered: number, duration: number) => {
    if (covered > 0 && !isInFront()) return; // the keyboard of a sheet, which covers this page
    height.value = withTiming(Math.max(0, covered - bottom), {
      duration: duration > 0 ? duration : FALLBACK_MS,
      easing: Easing.out(Easing.cubic),
    });
  });

  useEffect(() => {
    if (!enabled) return;
    const stop = keyboard.onChange(({ covered, duration }) => follow(covered, duration));
    return () => {
      stop();
      height.value = 0;
    };
  }, [enabled, height]);

  return height;
}

/**
 * Stands at the foot of a column and keeps what is above it clear of the keyboard. `navigationBar` is the
 * height of the navigation area where the page has not already left it free.
 */
export function KeyboardSpacer({ navigationBar = 0 }: { navigationBar?: number }) {
  const keyboardHeight = useKeyboardHeight(true);
  const style = useAnimatedStyle(() => ({
    height: keyboardHeight.value + Math.min(keyboardHeight.value, navigationBar),
  }));
  return <Animated.View style={[{ pointerEvents: "none" }, style]} />;
}
