import type { ScreenCapture } from "./contracts";

/** A page cannot blank screenshots. */
export const screenCapture: ScreenCapture = {
  prevent: async () => {},
  allow: async () => {},
};
