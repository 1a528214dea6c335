import type { NativeCrypto } from "./nativeCryptoContract";

/** A page's own cryptography only answers later, and sealing happens at once. */
export const nativeCrypto: NativeCrypto | null = null;
