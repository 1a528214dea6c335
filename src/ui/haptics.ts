import { haptics } from "../platform/haptics";

/** A tick for a changed choice, a light tap for an action, a medium one for a long press. */
export type HapticKind = "selection" | "light" | "medium";

export function triggerHaptic(kind: HapticKind = "light") {
  haptics.play(kind);
}
