import {
  concat,
  context,
  decrypt,
  deriveKey,
  encrypt,
  fromB64,
  fromUtf8,
  randomBytes,
  sha256,
  toB64,
  utf8,
} from "../crypto/primitives";
import type { CallLinkId } from "../model/calls";
import { LIMITS } from "../model/limits";
import { appLink, tokenInLink } from "./appLinks";

// Everything about a call link follows from its secret, which only the link itself carries. The service knows the
// link by its id and keeps its name sealed. The labels must never change: every holder derives the same.

export const CALL_LINK_SECRET_BYTES = 16;

const ID_BYTES = 16;
const NONCE_BYTES = 24;

export function newCallLinkSecret(): Uint8Array {
  return randomBytes(CALL_LINK_SECRET_BYTES);
}

export function callLinkId(secret: Uint8Array): CallLinkId {
  const digest = sha256(concat(context("tolvex-call-link-id-v1"), secret));
  return Array.from(digest.subarray(0, ID_BYTES), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** For the sound and pictures of the link's calls. */
export function callLinkKey(secret: Uint8Array): Uint8Array {
  return deriveKey(secret, undefined, "tolvex-call-link-media-v1");
}

export function callLinkNameKey(secret: Uint8Array): Uint8Array {
  return deriveKey(secret, undefined, "tolvex-call-link-name-v1");
}

export function sealCallLinkName(secret: Uint8Array, name: string): string {
  const { nonce, ciphertext } = encrypt(callLinkNameKey(secret), utf8(name), utf8(callLinkId(secret)));
  return toB64(concat(nonce, ciphertext));
}

/** Null for a link without a name, and for one that somebody without the secret has made up. */
export function openCallLinkName(secret: Uint8Array, sealed: string | null): string | null {
  return openSealedLinkName(secret, sealed, LIMITS.MAX_CALL_LINK_NAME_CHARS);
}

export function openSealedLinkName(secret: Uint8Array, sealed: string | null, limit: number): string | null {
  if (!sealed) return null;
  try {
    const bytes = fromB64(sealed);
    const [nonce, ciphertext] = [bytes.subarray(0, NONCE_BYTES), bytes.subarray(NONCE_BYTES)];
    const name = decrypt(callLinkNameKey(secret), { nonce, ciphertext }, utf8(callLinkId(secret)));
    return fromUtf8(name).slice(0, limit) || null;
  } catch {
    return null;
  }
}

export function callLinkUrl(secret: Uint8Array): string {
  return appLink("call", toB64(secret));
}

/** The secret of the first call link anywhere in the text. */
export function callLinkSecretOf(text: string): Uint8Array | null {
  const token = tokenInLink("call", text);
  try {
    return token ? fromB64(token) : null;
  } catch {
    return null;
  }
}
