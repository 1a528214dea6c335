import type { Haptics } from "./contracts";

/** In ms, on and off by turns. The motor can only buzz, so short ones come nearest to a tick. */
const PATTERNS = {
  ...{ selection: 8, light: 12, medium: 24 },
  ...{ success: [16, 80, 24], warning: [24, 80, 16], error: [24, 60, 24, 60, 24] },
};

export const haptics: Haptics = {
  play(kind) {
    // Before the first finished tap, browsers refuse with an error in the console.
    if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(PATTERNS[kind]);
  },
};
