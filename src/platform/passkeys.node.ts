/*
 * Offers no passkeys: support is denied, and both calls give null.
 */
import type { Passkeys } from "./contracts";

export const passkeys: Passkeys = {
  isSupported: () => false,
  get: async () => null,
  create: async () => null,
};
