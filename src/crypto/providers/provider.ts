/**
 * The bare algorithms, as one library offers them. All providers give the same bytes for the same input, and
 * each function stands for itself: they are picked one by one.
 */
export interface CryptoProvider {
  sha256(data: Uint8Array): Uint8Array;
  sha512(data: Uint8Array): Uint8Array;
  hmacSha256(key: Uint8Array, data: Uint8Array): Uint8Array;
  /** HKDF-SHA256 with 32 bytes of output. */
  hkdfSha256(key: Uint8Array, salt: Uint8Array, info: Uint8Array): Uint8Array;
  /** Ed25519; the secret key is the 32-byte seed. */
  signingPublicKey(secretKey: Uint8Array): Uint8Array;
  sign(message: Uint8Array, secretKey: Uint8Array): Uint8Array;
  /** May also throw where a key or signature is malformed. */
  verify(signature: Uint8Array, message: Uint8Array, publicKey: Uint8Array): boolean;
  /** X25519. */
  agreementPublicKey(secretKey: Uint8Array): Uint8Array;
  sharedSecret(secretKey: Uint8Array, publicKey: Uint8Array): Uint8Array;
  /** XChaCha20-Poly1305; the 16-byte tag ends the ciphertext. It is written to `output` where that is given. */
  seal(
    key: Uint8Array,
    nonce: Uint8Array,
    plaintext: Uint8Array,
    associatedData: Uint8Array,
    output?: Uint8Array,
  ): Uint8Array;
  open(key: Uint8Array, nonce: Uint8Array, ciphertext: Uint8Array, associatedData: Uint8Array): Uint8Array;
}
