import { authenticateAsync, getEnrolledLevelAsync, SecurityLevel } from "expo-local-authentication";
import { appState } from "./appState";
import type { DeviceLock } from "./contracts";

export const deviceLock: DeviceLock = {
  isOffered: true,
  isSetUp: async () => (await getEnrolledLevelAsync()) !== SecurityLevel.NONE,
  async authenticate(promptMessage, cancelLabel) {
    // Android shows no question of an app in the background, and never answers it: nobody could be asked again.
    if (appState.current() === "background") return false;
    return (await authenticateAsync({ promptMessage, cancelLabel })).success;
  },
};
