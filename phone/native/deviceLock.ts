import type { AppRun } from "../machine/AppRun";

const FINGERPRINT = 3;

/** expo-local-authentication. */
export const deviceLock = ({ phone }: AppRun) => ({
  ExpoLocalAuthentication: {
    getEnrolledLevelAsync: () => FINGERPRINT,
    authenticateAsync: async () => ({ success: await phone.ask("the owner") }),
  },
});
