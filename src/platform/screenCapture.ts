/*
 * Hands blocking and allowing straight to expo-screen-capture, whose promises the caller gets
 * back.
 */
import { allowScreenCaptureAsync, preventScreenCaptureAsync } from "expo-screen-capture";
import type { ScreenCapture } from "./contracts";

export const screenCapture: ScreenCapture = {
  isOffered: true,
  prevent: preventScreenCaptureAsync,
  allow: allowScreenCaptureAsync,
};
