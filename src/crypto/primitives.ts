import { secureRandomBytes } from "../model/ids";
import { nativeCrypto } from "../platform/nativeCrypto";
import { bestProvider } from "./providers/bestProvider";

export interface KeyPair {
  secretKey: Uint8Array;
  publicKey: Uint8Array;
}

/** What `encrypt` makes. */
export interface Sealed {
  nonce: Uint8Array;
  ciphertext: Uint8Array;
}

const KEY_BYTES = 32;
const NONCE_BYTES = 24;
const NOTHING: Uint8Array = new Uint8Array();

const provider = bestProvider(nativeCrypto);

export const { sha256, sha512, hmacSha256, signingPublicKey, sign, agreementPublicKey, sharedSecret } =
  provider;

export function signingKeyPair(): KeyPair {
  const secretKey = randomBytes(KEY_BYTES);
  return { secretKey, publicKey: signingPublicKey(secretKey) };
}

export function agreementKeyPair(): KeyPair {
  const secretKey = randomBytes(KEY_BYTES);
  return { secretKey, publicKey: agreementPublicKey(secretKey) };
}

/** Never throws: a malformed key or signature is a wrong one. */
export function verify(signature: Uint8Array, message: Uint8Array, publicKey: Uint8Array): boolean {
  try {
    return provider.verify(signature, message, publicKey);
  } catch {
    return false;
  }
}

/** For signatures as records carry them. */
export function verifyText(signature: string, message: Uint8Array, publicKey: Uint8Array): boolean {
  try {
    return verify(fromB64(signature), message, publicKey);
  } catch {
    return false;
  }
}

/** 32 bytes of HKDF-SHA256. */
export function deriveKey(inputKey: Uint8Array, salt: Uint8Array | undefined, info: string): Uint8Array {
  return provider.hkdfSha256(inputKey, salt ?? new Uint8Array(KEY_BYTES), utf8(info));
}

export function randomBytes(count: number): Uint8Array {
  return secureRandomBytes(count);
}

export function encrypt(key: Uint8Array, plaintext: Uint8Array, associatedData: Uint8Array): Sealed {
  const nonce = randomBytes(NONCE_BYTES);
  return { nonce, ciphertext: provider.seal(key, nonce, plaintext, associatedData) };
}

/**
 * For files, whose chunks count their nonces: none may serve twice under one key. With an `output` of 16 bytes
 * more than the text, the next chunk can use the same memory.
 */
export function encryptWithNonce(
  key: Uint8Array,
  nonce: Uint8Array,
  plaintext: Uint8Array,
  output?: Uint8Array,
): Uint8Array {
  return provider.seal(key, nonce, plaintext, NOTHING, output);
}

/** Throws when anything differs from what was sealed. */
export function decrypt(key: Uint8Array, sealed: Sealed, associatedData = NOTHING): Uint8Array {
  return provider.open(key, sealed.nonce, sealed.ciphertext, associatedData);
}

const encoder = new TextEncoder();
const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });

export function utf8(text: string): Uint8Array {
  return encoder.encode(text);
}

/** Throws where the bytes are no UTF-8: another client's mistake must not turn into a different text. */
export function fromUtf8(bytes: Uint8Array): string {
  return decoder.decode(bytes);
}

/** For what was sealed as JSON. The engine's own error may quote the opened text, and errors are logged. */
export function fromJson(bytes: Uint8Array): unknown {
  const text = fromUtf8(bytes);
  try {
    return JSON.parse(text);
  } catch {
    throw new Error("Not JSON");
  }
}

export function concat(...parts: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    whole.set(part, offset);
    offset += part.length;
  }
  return whole;
}

/**
 * Binds a sealed thing to its purpose and ids. The layout stands in the README and must never change: other
 * devices compute the same bytes.
 */
export function context(label: string, ...fields: (string | number)[]): Uint8Array {
  const parts = [utf8(label)];
  for (const field of fields) {
    const value = utf8(String(field));
    const type = typeof field === "number" ? NUMBER_FIELD : TEXT_FIELD;
    parts.push(fieldHeader(type, value.length), value);
  }
  parts.push(END_OF_FIELDS);
  return concat(...parts);
}

// No label holds these characters, so the first of them ends it.
const END_OF_FIELDS = Uint8Array.of(0);
const TEXT_FIELD = 1;
const NUMBER_FIELD = 2;

function fieldHeader(type: number, length: number) {
  const header = new Uint8Array(5);
  header[0] = type;
  for (let i = 4; i > 0; i--, length >>>= 8) header[i] = length;
  return header;
}

const BASE64URL = utf8("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_");
const NO_DIGIT = 255;
const DIGIT_VALUES = new Uint8Array(256).fill(NO_DIGIT);
BASE64URL.forEach((character, value) => {
  DIGIT_VALUES[character] = value;
});

/** Base64url without "=". */
export function toB64(bytes: Uint8Array): string {
  const text = new Uint8Array(Math.ceil((bytes.length * 4) / 3));
  let length = 0;
  for (let i = 0; i < bytes.length; i += 3) {
    const group = (bytes[i] << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
    for (let shift = 18; shift >= 0 && length < text.length; shift -= 6) {
      text[length++] = BASE64URL[(group >> shift) & 63];
    }
  }
  return fromUtf8(text);
}

/** Throws unless the text is exactly what `toB64` writes: two texts never stand for the same bytes. */
export function fromB64(text: string): Uint8Array {
  const characters = utf8(text);
  const bytes = new Uint8Array(Math.floor((characters.length * 3) / 4));
  let length = 0;
  let bits = 0;
  let bitCount = 0;
  for (const character of characters) {
    const value = DIGIT_VALUES[character];
    if (value === NO_DIGIT) throw new Error("Not Base64url");
    bits = ((bits << 6) | value) & 0xffff;
    bitCount += 6;
    if (bitCount >= 8) {
      bitCount -= 8;
      bytes[length++] = bits >> bitCount;
    }
  }
  const leftover = bits & ((1 << bitCount) - 1);
  if (bitCount === 6 || leftover !== 0) throw new Error("Not Base64url");
  return bytes;
}
