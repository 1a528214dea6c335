import { useIsFocused } from "expo-router/react-navigation";
import { useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import {
  cancelAnimation,
  Easing,
  ReduceMotion,
  type SharedValue,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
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

/** Gives each moment its time. It stands still behind other screens, and for those who have it read out. */
export function usePlayback({ momentId, index, isReady, isPaused, onEnd }: Playing): Playback {
  const position = useSharedValue(index);
  const [round, setRound] = useState(0);
  const isFocused = useIsFocused();
  const isReadOut = useScreenReader();
  const runs = momentId !== undefined && isReady && !isPaused && isFocused && !isReadOut;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another moment in the same place begins anew, too
  useLayoutEffect(() => {
    position.value = index;
  }, [momentId, index, round, position]);

  const end = useEffectEvent((endedId: string | undefined) => {
    // A tap may have been quicker.
    if (endedId === momentId) onEnd();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => {
    if (!runs) return;
    const finish = () => end(momentId);
    const duration = MOMENT_MS * (index + 1 - position.value);
    position.value = withTiming(index + 1, { ...STEADY, duration }, (isOver) => {
      "worklet";
      if (isOver) scheduleOnRN(finish);
    });
    return () => cancelAnimation(position);
  }, [runs, momentId, index, round, position]);

  return { position, restart: () => setRound(round + 1) };
}
