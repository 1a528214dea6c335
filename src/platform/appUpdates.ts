/*
 * Checks for, downloads and starts updates through expo-updates, reducing each of its answers to a
 * plain yes or no.
 */
import * as Updates from "expo-updates";
import type { AppUpdates } from "./contracts";

export const appUpdates: AppUpdates = {
  installsBuilds: true,
  isEnabled: Updates.isEnabled,
  isAvailable: async () => (await Updates.checkForUpdateAsync()).isAvailable,
  download: async () => (await Updates.fetchUpdateAsync()).isNew,
  reload: () => Updates.reloadAsync(),
};
