/*
 * Stores texts through expo-secure-store, with the same options for each call.
 */
import { AFTER_FIRST_UNLOCK, deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";
import type { SecureStore } from "./contracts";

/**
 * Still readable while the phone is locked, once it was unlocked after starting.
 */
const OPTIONS = { keychainAccessible: AFTER_FIRST_UNLOCK };

export const secureStore: SecureStore = {
  get: (key) => getItemAsync(key, OPTIONS),
  set: (key, value) => setItemAsync(key, value, OPTIONS),
  delete: (key) => deleteItemAsync(key, OPTIONS),
};
