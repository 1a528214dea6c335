import { authenticateAsync, getEnrolledLevelAsync, SecurityLevel } from "expo-local-authentication";
import type { DeviceLock } from "./contracts";

export const deviceLock: DeviceLock = {
  isOffered: true,
  isSetUp: async () => (await getEnrolledLevelAsync()) !== SecurityLevel.NONE,
  authenticate: async (promptMessage, cancelLabel) =>
    (await authenticateAsync({ promptMessage, cancelLabel })).success,
};
