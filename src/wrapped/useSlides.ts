import { useCallback, useEffect, useEffectEvent, useState } from "react";
import { cancelAnimation, Easing, ReduceMotion, useSharedValue, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import type { SlideTime } from "../ui/ProgressBars";
import { useOnScreen } from "../ui/useOnScreen";
import { useScreenReader } from "../ui/useScreenReader";

/** It runs on for those who want less movement: without, the slides would race past. */
const SLIDE = { duration: 7000, easing: Easing.linear, reduceMotion: ReduceMotion.Never };

interface Slides extends SlideTime {
  isLast: boolean;
  next(): void;
  previous(): void;
}

/** One slide after the other, until the last; each stays for those who have it read out. Coming back begins it anew. */
export function useSlides(count: number): Slides {
  const [index, setIndex] = useState(0);
  const position = useSharedValue(0);
  const isLast = index === count - 1;
  const stays = useScreenReader() || isLast;
  const isOnScreen = useOnScreen();
  const next = useCallback(() => setIndex((shown) => Math.min(shown + 1, count - 1)), [count]);
  const previous = useCallback(() => setIndex((shown) => Math.max(shown - 1, 0)), []);

  const goOn = useEffectEvent((from: number) => {
    // A tap may have been quicker.
    if (from === index) next();
  });
  useEffect(() => {
    position.value = stays ? index + 1 : index;
    if (stays || !isOnScreen) return;
    const end = () => goOn(index);
    position.value = withTiming(index + 1, SLIDE, (isOver) => {
      "worklet";
      if (isOver) scheduleOnRN(end);
    });
    return () => cancelAnimation(position);
  }, [index, stays, isOnScreen, position]);

  return { index, isLast, position, next, previous };
}
