import { useSyncExternalStore } from "react";
import { AccessibilityInfo } from "react-native";

let isReduced = false;
const listeners = new Set<() => void>();
let isFollowing = false;

/** Whether the system asks for less movement; follows the setting while the app runs. */
export function useReduceMotion(): boolean {
  return useSyncExternalStore(subscribe, () => isReduced);
}

// One subscription for all: nearly everything that can be pressed asks.
function subscribe(listener: () => void) {
  listeners.add(listener);
  if (!isFollowing) follow();
  return () => listeners.delete(listener);
}

function follow() {
  isFollowing = true;
  AccessibilityInfo.addEventListener("reduceMotionChanged", update);
  AccessibilityInfo.isReduceMotionEnabled().then(update, () => {});
}

function update(next: boolean) {
  if (next === isReduced) return;
  isReduced = next;
  for (const listener of listeners) listener();
}
