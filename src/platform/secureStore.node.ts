/*
 * Keeps texts in memory, unsealed, so they are gone when the process ends.
 */
import type { SecureStore } from "./contracts";

const texts = new Map<string, string>();

export const secureStore: SecureStore = {
  get: async (key) => texts.get(key) ?? null,
  set: async (key, value) => {
    texts.set(key, value);
  },
  delete: async (key) => {
    texts.delete(key);
  },
};
