/*
 * Passes each text on to the phone's screen reader through React Native.
 */
import { AccessibilityInfo } from "react-native";
import type { ScreenReader } from "./contracts";

export const screenReader: ScreenReader = {
  announce: (text) => AccessibilityInfo.announceForAccessibility(text),
};
