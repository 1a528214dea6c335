import type { DeviceKey } from "../../crypto/keyShares";
import { concat, context, fromB64, type KeyPair, randomBytes, sha256, toB64 } from "../../crypto/primitives";
import { isBoxSignedBy, openBox, signedBox } from "../../crypto/sealedBox";
import type { CallState } from "../../model/callState";
import type { CallKeyShare } from "../../model/clientFrames";
import { CALL_EMOJI, type CallEmoji } from "./callEmoji";
import { KEY_SLOTS } from "./keySlots";

export { CALL_EMOJI } from "./callEmoji";
export { KEY_SLOTS } from "./keySlots";

/** One key for the sound, pictures and messages of one call. */
export interface CallKey {
  keyId: string;
  /** When it was made, and always above the keys before it. */
  epoch: number;
  /** Who made it. Empty for the call of a link. */
  by: string;
  key: Uint8Array;
}

type KeyRoute = Pick<CallKeyShare, "keyId" | "epoch" | "by" | "su" | "sd" | "to">;

/** All devices in calls turn their keys with it: it must never change. */
export const CALL_MEDIA_SALT = "tolvex-call-media-v1";

const KEY_ID_BYTES = 12;
const KEY_BYTES = 32;

/** In another slot than the key that it follows: both serve for a moment. */
export function newCallKey(by: string, epoch: number, avoidSlot?: number): CallKey {
  let keyId: string;
  do keyId = toB64(randomBytes(KEY_ID_BYTES));
  while (keySlot(keyId) === avoidSlot);
  return { keyId, epoch, by, key: randomBytes(KEY_BYTES) };
}

/** Whoever holds the key can pass it on, in their own name. */
export function sealCallKey(
  callId: string,
  { keyId, epoch, by, key }: CallKey,
  from: { userId: string; deviceId: string; identity: KeyPair },
  to: DeviceKey,
): CallKeyShare {
  const route = { keyId, epoch, by, su: from.userId, sd: from.deviceId, to: to.deviceId };
  return { v: 1, ...route, ...signedBox(key, to.publicKey, purposeOf(callId, route), from.identity) };
}

export function openCallKey(
  callId: string,
  share: CallKeyShare,
  own: { deviceId: string; agreement: KeyPair },
  senderIdentityKey: Uint8Array,
): CallKey {
  if (share.v !== 1 || share.to !== own.deviceId) throw new Error("Call key is not for this device");
  const purpose = purposeOf(callId, share);
  if (!isBoxSignedBy(share, senderIdentityKey, purpose)) {
    throw new Error("Call key is not signed by its sender");
  }
  const key = openBox(share, own.agreement, purpose);
  if (key.length !== KEY_BYTES) throw new Error("Call key has the wrong size");
  const { keyId, epoch, by } = share;
  return { keyId, epoch, by, key };
}

/** The newest key of somebody who is there. Everybody chooses the same. */
export function currentKey(keys: Iterable<CallKey>, present: ReadonlySet<string>): CallKey | null {
  let best: CallKey | null = null;
  for (const key of keys) {
    if (!present.has(key.by)) continue;
    const isBetter = !best || key.epoch > best.epoch || (key.epoch === best.epoch && key.keyId > best.keyId);
    if (isBetter) best = key;
  }
  return best;
}

/** Who makes the call's keys. People who are only rung never do. */
export function keyKeeper({ startedBy, participants }: CallState): string | null {
  if (participants.includes(startedBy)) return startedBy;
  return [...participants].sort()[0] ?? null;
}

export function keySlot(keyId: string): number {
  return (fromB64(keyId)[0] ?? 0) % KEY_SLOTS;
}

/** Four pictures for people to compare. */
export function keyEmoji(callId: string, key: Uint8Array): CallEmoji[] {
  const [high, middle, low] = sha256(concat(context("tolvex-call-emoji-v1", callId), key));
  const bits = high * 0x10000 + middle * 0x100 + low;
  return [18, 12, 6, 0].map((shift) => CALL_EMOJI[(bits >> shift) & 63]);
}

function purposeOf(callId: string, { keyId, epoch, by, su, sd, to }: KeyRoute): Uint8Array {
  return context("tolvex-call-key-v1", callId, keyId, epoch, by, su, sd, to);
}
