/*
 * Claims support but resolves at once, without blocking anything.
 */
import type { ScreenCapture } from "./contracts";

/** Tests watch these. */
export const screenCapture: ScreenCapture = {
  isOffered: true,
  prevent: async () => {},
  allow: async () => {},
};
