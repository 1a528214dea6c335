/*
 * Reads the phone's facts once, when the module loads, while the locales are asked for anew at
 * each call. Any system but iOS counts as Android.
 */
import { deviceName, modelName, osVersion } from "expo-device";
import { getLocales } from "expo-localization";
import { Platform } from "react-native";
import type { Device } from "./contracts";

export const device: Device = {
  platform: Platform.OS === "ios" ? "ios" : "android",
  systemVersion: osVersion ?? String(Platform.Version),
  model: modelName,
  name: deviceName,
  locales: () => getLocales().map((locale) => ({ language: locale.languageCode, tag: locale.languageTag })),
};
