/*
 * Implements the provider functions with the noble packages, without any platform library. The
 * methods hand their arguments on and share no state, so each can be picked alone. The object's
 * keys also serve `bestProvider` as the list of functions to check.
 */
import { xchacha20poly1305 } from "@noble/ciphers/chacha.js";
import { ed25519, x25519 } from "@noble/curves/ed25519.js";
import { hkdf } from "@noble/hashes/hkdf.js";
import { hmac } from "@noble/hashes/hmac.js";
import { sha256, sha512 } from "@noble/hashes/sha2.js";
import type { CryptoProvider } from "./provider";

/** Plain script: runs everywhere, and slowly on a phone. */
export const portable: CryptoProvider = {
  sha256: (data) => sha256(data),
  sha512: (data) => sha512(data),
  // `sha256` here is the imported hash, not the method above.
  hmacSha256: (key, data) => hmac(sha256, key, data),
  hkdfSha256: (key, salt, info) => hkdf(sha256, key, salt, info, 32),
  signingPublicKey: (secretKey) => ed25519.getPublicKey(secretKey),
  sign: (message, secretKey) => ed25519.sign(message, secretKey),
  // By default it also takes keys and signatures that the native libraries refuse.
  verify: (signature, message, publicKey) => ed25519.verify(signature, message, publicKey, { zip215: false }),
  agreementPublicKey: (secretKey) => x25519.getPublicKey(secretKey),
  sharedSecret: (secretKey, publicKey) => x25519.getSharedSecret(secretKey, publicKey),
  seal: (key, nonce, plaintext, associatedData, output) =>
    xchacha20poly1305(key, nonce, associatedData).encrypt(plaintext, output),
  // `decrypt` throws when the tag doesn't match, so altered bytes never come back as text.
  open: (key, nonce, ciphertext, associatedData) =>
    xchacha20poly1305(key, nonce, associatedData).decrypt(ciphertext),
};
