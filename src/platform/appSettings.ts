/*
 * Opens the app's page in the system settings, without waiting.
 */
import { Linking } from "react-native";
import type { AppSettings } from "./contracts";

export const appSettings: AppSettings = {
  open: () => void Linking.openSettings(),
};
