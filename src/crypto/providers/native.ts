import { hchacha } from "@noble/ciphers/chacha.js";
import type { NativeCrypto, NativeKey } from "../../platform/nativeCryptoContract";
import type { CryptoProvider } from "./provider";

const KEY_BYTES = 32;
const NONCE_BYTES = 24;
const TAG_BYTES = 16;
const CIPHER = "chacha20-poly1305";
const CIPHER_OPTIONS = { authTagLength: TAG_BYTES } as const;

// Raw keys become the files that the library reads by putting these bytes before them.
const ED25519_SECRET = Uint8Array.of(48, 46, 2, 1, 0, 48, 5, 6, 3, 43, 101, 112, 4, 34, 4, 32);
const ED25519_PUBLIC = Uint8Array.of(48, 42, 48, 5, 6, 3, 43, 101, 112, 3, 33, 0);
const X25519_SECRET = Uint8Array.of(48, 46, 2, 1, 0, 48, 5, 6, 3, 43, 101, 110, 4, 34, 4, 32);
const X25519_PUBLIC = Uint8Array.of(48, 42, 48, 5, 6, 3, 43, 101, 110, 3, 33, 0);

/** The algorithms on a library that speaks the interface of `node:crypto`. */
export function nativeProvider(native: NativeCrypto): CryptoProvider {
  const secretKeyOf = (header: Uint8Array, secretKey: Uint8Array) =>
    native.createPrivateKey({ key: withHeader(header, secretKey), format: "der", type: "pkcs8" });
  const publicKeyOf = (header: Uint8Array, publicKey: Uint8Array) =>
    native.createPublicKey({ key: withHeader(header, publicKey), format: "der", type: "spki" });
  const publicHalf = (secretKey: NativeKey) =>
    plain(native.createPublicKey(secretKey).export({ format: "der", type: "spki" })).slice(-KEY_BYTES);

  // Reading a signing key takes as long as signing, and chats use few of them again and again. Agreement
  // keys are not kept: those of sealed boxes are used once and must be gone then.
  const signingKey = remembered((secretKey) => secretKeyOf(ED25519_SECRET, secretKey));
  const verifyingKey = remembered((publicKey) => publicKeyOf(ED25519_PUBLIC, publicKey));

  return {
    sha256: (data) => plain(native.createHash("sha256").update(data).digest()),
    sha512: (data) => plain(native.createHash("sha512").update(data).digest()),
    hmacSha256: (key, data) => plain(native.createHmac("sha256", key).update(data).digest()),
    hkdfSha256: (key, salt, info) => new Uint8Array(native.hkdfSync("sha256", key, salt, info, KEY_BYTES)),
    signingPublicKey: (secretKey) => publicHalf(secretKeyOf(ED25519_SECRET, secretKey)),
    sign: (message, secretKey) => plain(native.sign(null, message, signingKey(secretKey))),
    verify: (signature, message, publicKey) =>
      native.verify(null, message, verifyingKey(publicKey), signature),
    agreementPublicKey: (secretKey) => publicHalf(secretKeyOf(X25519_SECRET, secretKey)),
    sharedSecret: (secretKey, publicKey) =>
      plain(
        native.diffieHellman({
          privateKey: secretKeyOf(X25519_SECRET, secretKey),
          publicKey: publicKeyOf(X25519_PUBLIC, publicKey),
        }),
      ),

    seal(key, nonce, plaintext, associatedData, output) {
      const ciphertext = output ?? new Uint8Array(plaintext.length + TAG_BYTES);
      if (ciphertext.length !== plaintext.length + TAG_BYTES) throw new Error("Wrong output length");
      const [subkey, shortNonce] = extendedNonce(key, nonce);
      const cipher = native.createCipheriv(CIPHER, subkey, shortNonce, CIPHER_OPTIONS);
      if (associatedData.length) cipher.setAAD(associatedData, { plaintextLength: plaintext.length });
      if (plaintext.length) ciphertext.set(cipher.update(plaintext));
      cipher.final();
      ciphertext.set(cipher.getAuthTag(), plaintext.length);
      return ciphertext;
    },

    open(key, nonce, ciphertext, associatedData) {
      const length = ciphertext.length - TAG_BYTES;
      if (length < 0) throw new Error("Ciphertext is too short");
      const [subkey, shortNonce] = extendedNonce(key, nonce);
      const cipher = native.createDecipheriv(CIPHER, subkey, shortNonce, CIPHER_OPTIONS);
      if (associatedData.length) cipher.setAAD(associatedData, { plaintextLength: length });
      cipher.setAuthTag(ciphertext.subarray(length));
      const plaintext = length ? plain(cipher.update(ciphertext.subarray(0, length))) : new Uint8Array();
      cipher.final(); // checks the tag and throws
      return plaintext;
    },
  };
}

/**
 * XChaCha20 is ChaCha20 under a key mixed with the first 16 bytes of the long nonce, so the native cipher can
 * serve. The phone's library has an XChaCha20 of its own, which opens an empty text without checking its tag.
 */
function extendedNonce(key: Uint8Array, nonce: Uint8Array) {
  if (key.length !== KEY_BYTES || nonce.length !== NONCE_BYTES) throw new Error("Wrong key or nonce length");
  const subkey = new Uint32Array(8);
  hchacha(SIGMA, words(key), words(nonce.subarray(0, 16)), subkey);
  const shortNonce = new Uint8Array(12);
  shortNonce.set(nonce.subarray(16), 4);
  return [new Uint8Array(subkey.buffer), shortNonce] as const;
}

/** "expand 32-byte k", the constant of the ChaCha family. */
const SIGMA = Uint32Array.of(0x61707865, 0x3320646e, 0x79622d32, 0x6b206574);

function words(bytes: Uint8Array) {
  return new Uint32Array(new Uint8Array(bytes).buffer);
}

function withHeader(header: Uint8Array, key: Uint8Array) {
  // The library would overlook bytes that follow a key.
  if (key.length !== KEY_BYTES) throw new Error("Wrong key length");
  const der = new Uint8Array(header.length + KEY_BYTES);
  der.set(header);
  der.set(key, header.length);
  return der;
}

/** The library answers its own kind of byte array, whose `slice` shares memory. */
function plain(bytes: Uint8Array) {
  return new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.length);
}

const REMEMBERED_KEYS = 100;

function remembered(read: (key: Uint8Array) => NativeKey) {
  const known = new Map<string, NativeKey>();
  return (key: Uint8Array) => {
    const name = String.fromCharCode(...key);
    const knownKey = known.get(name);
    if (knownKey) return knownKey;
    const nativeKey = read(key);
    if (known.size >= REMEMBERED_KEYS) known.clear();
    known.set(name, nativeKey);
    return nativeKey;
  };
}
