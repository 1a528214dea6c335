import { getRandomValues } from "expo-crypto";

/** For `setRandomBytes`. Not `getRandomBytes` of the same library: development builds answer that from Math.random. */
export function randomBytes(count: number): Uint8Array {
  return getRandomValues(new Uint8Array(count));
}
