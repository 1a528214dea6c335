import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import type { SoundSource } from "../platform/soundContracts";
import { useAreScreensHidden } from "../ui/layers";
import { playableSeconds } from "./playableSeconds";
import type { Sound } from "./Sound";
import { onSilence } from "./silence";

interface SoundOptions {
  /** The same object for as long as it means the same file. Null while there is none. */
  source: SoundSource | null;
  /** Until the player knows better. */
  durationMs: unknown;
  speed?: number;
}

/** Where a sound is, and what can be done with it. */
export function useSound(sound: Sound, { source, durationMs, speed = 1 }: SoundOptions) {
  const state = useStore(sound.state);
  useEffect(() => sound.setSpeed(speed), [sound, speed]);
  const length = playableSeconds(1000 * state.length) || playableSeconds(durationMs);
  const time = length > 0 ? Math.min(state.time, length) : state.time;
  return {
    isPlaying: state.isPlaying,
    time,
    length,
    progress: length > 0 ? time / length : 0,
    /** In seconds: where it is, or how long it lasts before it was played. */
    clock: state.isPlaying || time > 0 ? time : length,
    play: () => source && sound.play(source, speed),
    pause: () => sound.pause(),
    seek(seconds: number) {
      if (source && length > 0) sound.seek(source, Math.min(length, Math.max(0, seconds)));
    },
  };
}

/**
 * What the app's lock or a call covers is not to be heard, nor anything while somebody records. Android would go on with
 * it when the person comes back.
 */
export function usePauseWhenHidden(pause: () => void) {
  const isHidden = useAreScreensHidden();
  const pauseNow = useEffectEvent(pause);
  useEffect(() => onSilence(() => pauseNow()), []);
  useEffect(() => {
    if (isHidden) pauseNow();
  }, [isHidden]);
}
