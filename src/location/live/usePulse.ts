import { useEffect } from "react";
import {
  cancelAnimation,
  Easing,
  type SharedValue,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { useOnScreen } from "../../ui/useOnScreen";
import { useReduceMotion } from "../../ui/useReduceMotion";

const WAVES = 3;

/**
 * From 0 to 1, three times over, while somebody can see it and wants things to move. `cause`: with another one it
 * begins anew.
 */
export function usePulse(waveMs: number, isWanted = true, cause?: number): SharedValue<number> {
  const phase = useSharedValue(0);
  const isSeen = useOnScreen();
  const isCalm = useReduceMotion();
  const isMoving = isSeen && !isCalm && isWanted;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the cause is a reason to begin anew
  useEffect(() => {
    cancelAnimation(phase);
    phase.value = 0;
    if (!isMoving) return;
    const wave = withTiming(1, { duration: waveMs, easing: Easing.out(Easing.quad) });
    phase.value = withRepeat(wave, WAVES, false);
  }, [phase, isMoving, waveMs, cause]);
  return phase;
}
