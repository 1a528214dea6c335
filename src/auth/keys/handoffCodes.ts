import { context, fromB64, fromJson, type KeyPair, toB64, utf8 } from "../../crypto/primitives";
import { box, openBox } from "../../crypto/sealedBox";
import { isJsonObject } from "../../model/json";
import type { HandoffBox } from "../../model/keys";

// A device without keys shows a code with a public key made for it; one that has them seals the recovery entropy to
// that key. Other versions of the app read these codes and boxes, so neither may change.

export interface HandoffTarget {
  /** As the service calls the phone that shows the code. */
  deviceId: string;
  publicKey: Uint8Array;
}

export interface LinkTarget {
  linkId: string;
  publicKey: Uint8Array;
}

const HANDOFF_PREFIX = "tolvex-handoff:1:";
const LINK_PREFIX = "tolvex-link:1:";
const DEVICE_ID = /^[0-9a-z-]{1,64}$/;
const LINK_ID = /^[0-9a-f-]{36}$/;

const KEY_BYTES = 32;
const ENTROPY_BYTES = 16;

export function handoffCodeText({ deviceId, publicKey }: HandoffTarget): string {
  return `${HANDOFF_PREFIX}${deviceId}:${toB64(publicKey)}`;
}

/** Null for a text that is no such code. */
export function parseHandoffCode(text: string): HandoffTarget | null {
  const code = parseCode(text, HANDOFF_PREFIX, DEVICE_ID);
  return code && { deviceId: code.id, publicKey: code.publicKey };
}

export function linkCodeText({ linkId, publicKey }: LinkTarget): string {
  return `${LINK_PREFIX}${linkId}:${toB64(publicKey)}`;
}

/** Null for a text that is no such code. */
export function parseLinkCode(text: string): LinkTarget | null {
  const code = parseCode(text, LINK_PREFIX, LINK_ID);
  return code && { linkId: code.id, publicKey: code.publicKey };
}

export function sealHandoff(entropy: Uint8Array, { deviceId, publicKey }: HandoffTarget): HandoffBox {
  return seal(entropy, publicKey, handoffPurpose(deviceId));
}

/** Throws when the box is not for this phone and this code. */
export function openHandoff(sealed: HandoffBox, own: KeyPair, deviceId: string): Uint8Array {
  return open(sealed, own, handoffPurpose(deviceId));
}

export function sealLink(entropy: Uint8Array, { linkId, publicKey }: LinkTarget): HandoffBox {
  return seal(entropy, publicKey, linkPurpose(linkId));
}

/** Throws when the box is not for this code. */
export function openLink(sealed: HandoffBox, own: KeyPair, linkId: string): Uint8Array {
  return open(sealed, own, linkPurpose(linkId));
}

function parseCode(text: string, prefix: string, idPattern: RegExp) {
  if (!text.startsWith(prefix)) return null;
  const [id, key = "", ...rest] = text.slice(prefix.length).split(":");
  if (rest.length > 0 || !idPattern.test(id)) return null;
  try {
    const publicKey = fromB64(key);
    return publicKey.length === KEY_BYTES ? { id, publicKey } : null;
  } catch {
    return null;
  }
}

function handoffPurpose(deviceId: string) {
  return context("tolvex-handoff-v1", deviceId);
}

function linkPurpose(linkId: string) {
  return context("tolvex-link-v1", linkId);
}

function seal(entropy: Uint8Array, publicKey: Uint8Array, purpose: Uint8Array): HandoffBox {
  const payload = utf8(JSON.stringify({ v: 1, e: toB64(entropy) }));
  const { ephemeral, nonce, ciphertext } = box(payload, publicKey, purpose);
  return { e: toB64(ephemeral), n: toB64(nonce), c: toB64(ciphertext) };
}

function open(sealed: HandoffBox, own: KeyPair, purpose: Uint8Array): Uint8Array {
  const payload: unknown = fromJson(openBox(sealed, own, purpose));
  const entropy = isJsonObject(payload) && payload.v === 1 ? entropyFrom(payload.e) : null;
  if (!entropy) throw new Error("Not a hand-off this app knows");
  return entropy;
}

function entropyFrom(text: unknown): Uint8Array | null {
  try {
    const entropy = typeof text === "string" ? fromB64(text) : null;
    return entropy?.length === ENTROPY_BYTES ? entropy : null;
  } catch {
    return null;
  }
}
