import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import {
  cancelAnimation,
  Easing,
  ReduceMotion,
  type SharedValue,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { useOnScreen } from "../../ui/useOnScreen";
import { useScreenReader } from "../../ui/useScreenReader";

const MOMENT_MS = 5000;
/** Also for those who want less movement: without, the moments would race past. */
const STEADY = { easing: Easing.linear, reduceMotion: ReduceMotion.Never };

interface Playing {
  momentId: string | undefined;
  index: number;
  /** There is something to see. */
  isReady: boolean;
  isPaused: boolean;
  onEnd: () => void;
}

interface Playback {
  /** 2.5 in the middle of the third moment. */
  position: SharedValue<number>;
  /** From the beginning of the moment on screen. */
  restart: () => void;
}

/** Gives each moment its time. It stands still behind other screens and apps, and for those who have it read out. */
export function usePlayback({ momentId, index, isReady, isPaused, onEnd }: Playing): Playback {
  const position = useSharedValue(index);
  const [round, setRound] = useState(0);
  const isOnScreen = useOnScreen();
  const isReadOut = useScreenReader();
  const runs = momentId !== undefined && isReady && !isPaused && isOnScreen && !isReadOut;

  /** Counted here: a phone's animations have a thread of their own, where the last moment may still be on. */
  const shown = useRef({ ms: 0 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another moment in the same place begins anew, too
  useLayoutEffect(() => {
    position.value = index;
    shown.current = { ms: 0 };
  }, [momentId, index, round, position]);

  const end = useEffectEvent((endedId: string | undefined) => {
    // A tap may have been quicker.
    if (endedId === momentId) onEnd();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => {
    if (!runs) return;
    const finish = () => end(momentId);
    const time = shown.current;
    const startedAt = performance.now();
    const duration = Math.max(0, MOMENT_MS - time.ms);
    position.value = withTiming(index + 1, { ...STEADY, duration }, (isOver) => {
      "worklet";
      if (isOver) scheduleOnRN(finish);
    });
    return () => {
      time.ms += performance.now() - startedAt;
      cancelAnimation(position);
    };
  }, [runs, momentId, index, round, position]);

  return { position, restart: () => setRound(round + 1) };
}
