import type { ScreenCapture } from "./contracts";

/** A page cannot blank screenshots. */
export const screenCapture: ScreenCapture = {
  isOffered: false,
  prevent: async () => {},
  allow: async () => {},
};
