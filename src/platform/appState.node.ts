import type { AppPhase, AppState } from "./contracts";

const listeners = new Set<(phase: AppPhase) => void>();
let phase: AppPhase = "active";

export const appState: AppState = {
  current: () => phase,
  onChange(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
  isLooking: () => true,
  onLooking: () => () => {},
  losesNetworkInBackground: true,
};

/** For tests: what happens when the person leaves the app or comes back. */
export function setAppPhase(next: AppPhase) {
  phase = next;
  for (const listener of listeners) listener(next);
}
