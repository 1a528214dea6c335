import type { AppRun } from "../machine/AppRun";

const FINGERPRINT = 3;

/** expo-local-authentication. */
export const deviceLock = ({ phone }: AppRun) => ({
  ExpoLocalAuthentication: {
    getEnrolledLevelAsync: () => FINGERPRINT,
    // Of an app in the background, Android neither shows the question nor answers it.
    authenticateAsync: async () =>
      phone.isAppInFront ? { success: await phone.ask("the owner") } : new Promise(() => {}),
  },
});
