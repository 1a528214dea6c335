import type { ScreenCapture } from "./contracts";

/** Tests watch these. */
export const screenCapture: ScreenCapture = {
  prevent: async () => {},
  allow: async () => {},
};
