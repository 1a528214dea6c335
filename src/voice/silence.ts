import { createStore } from "zustand";

/** Counts the calls. */
const silences = createStore<number>(() => 0);

/** Pauses all that is heard in the app: a microphone is about to be on, and would record it along. */
export function silence() {
  silences.setState(silences.getState() + 1);
}

/** Answers how to stop listening for it. */
export function onSilence(pause: () => void): () => void {
  return silences.subscribe(pause);
}
