import { secureStore } from "../platform/secureStore";
import { slotKey } from "./accountSlots";

const READ_RETRIES_MS = [50, 250];

/** Secrets of the accounts on this phone. Failures of the system's store reach the caller. */
export const secureStorage = {
  /** Tried again before it fails: right after a start the system's key store now and then refuses a read. */
  async get(key: string): Promise<string | null> {
    for (const pause of READ_RETRIES_MS) {
      try {
        return await secureStore.get(key);
      } catch {
        await new Promise((resolve) => setTimeout(resolve, pause));
      }
    }
    return secureStore.get(key);
  },
  set: (key: string, value: string) => secureStore.set(key, value),
  delete: (key: string) => secureStore.delete(key),
};

/** Worked out at each reading, so they always name the secrets of the active account. */
export const KEYS = {
  get token() {
    return slotKey("token");
  },
  get deviceId() {
    return slotKey("deviceId");
  },
  get me() {
    return slotKey("me");
  },
  get apiUrl() {
    return slotKey("apiUrl");
  },
  get e2ee() {
    return slotKey("e2ee");
  },
};
