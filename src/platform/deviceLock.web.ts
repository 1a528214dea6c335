import type { DeviceLock } from "./contracts";

/**
 * A page can't ask for the device's owner. So that the locks can be tried without a phone, a dialog stands in for
 * the owner while developing, and where a test sets `hasDeviceLock` on the window.
 */
const hasStandIn = __DEV__ || "hasDeviceLock" in window;

export const deviceLock: DeviceLock = {
  isOffered: hasStandIn,
  isSetUp: async () => hasStandIn,
  async authenticate(prompt) {
    // The dialog stops the page: what it is about shall be drawn before.
    await new Promise((resolve) => setTimeout(resolve, 100));
    return window.confirm(prompt);
  },
};
