import type { AppUpdates } from "./contracts";

/** Tests put their own answers in place of these. */
export const appUpdates: AppUpdates = {
  installsBuilds: true,
  isEnabled: true,
  isAvailable: async () => false,
  download: async () => false,
  reload: async () => {},
};
