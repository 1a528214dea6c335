import type { DeviceLock } from "./contracts";

/** Tests put their own answers in place of these. */
export const deviceLock: DeviceLock = {
  isOffered: true,
  isSetUp: async () => true,
  authenticate: async () => true,
};
