import type { NativeCrypto } from "./nativeCryptoContract";

export const nativeCrypto: NativeCrypto | null = loadNativeCrypto();

/** Loading throws where the native half was not built in: the app then goes on with its portable library. */
function loadNativeCrypto(): NativeCrypto | null {
  try {
    return require("react-native-quick-crypto").default;
  } catch {
    return null;
  }
}
