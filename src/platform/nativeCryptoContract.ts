/**
 * The part of the `node:crypto` interface that the app uses. The phone's native library speaks it as well.
 */
export interface NativeCrypto {
  createPrivateKey(key: DerKey<"pkcs8">): NativeKey;
  createPublicKey(key: DerKey<"spki"> | NativeKey): NativeKey;
  sign(algorithm: null, message: Uint8Array, key: NativeKey): Uint8Array;
  verify(algorithm: null, message: Uint8Array, key: NativeKey, signature: Uint8Array): boolean;
  diffieHellman(keys: { privateKey: NativeKey; publicKey: NativeKey }): Uint8Array;
  createHash(algorithm: "sha256" | "sha512"): NativeDigest;
  createHmac(algorithm: "sha256", key: Uint8Array): NativeDigest;
  hkdfSync(
    algorithm: "sha256",
    key: Uint8Array,
    salt: Uint8Array,
    info: Uint8Array,
    length: number,
  ): ArrayBuffer;
  createCipheriv(
    algorithm: "chacha20-poly1305",
    key: Uint8Array,
    nonce: Uint8Array,
    options: { authTagLength: 16 },
  ): NativeCipher & { getAuthTag(): Uint8Array };
  createDecipheriv(
    algorithm: "chacha20-poly1305",
    key: Uint8Array,
    nonce: Uint8Array,
    options: { authTagLength: 16 },
  ): NativeCipher & { setAuthTag(tag: Uint8Array): unknown };
}

export interface NativeKey {
  export(options: { format: "der"; type: "spki" }): Uint8Array;
}

interface DerKey<Type extends string> {
  key: Uint8Array;
  format: "der";
  type: Type;
}

interface NativeDigest {
  update(data: Uint8Array): NativeDigest;
  digest(): Uint8Array;
}

interface NativeCipher {
  setAAD(data: Uint8Array, options: { plaintextLength: number }): unknown;
  update(data: Uint8Array): Uint8Array;
  final(): Uint8Array;
}
