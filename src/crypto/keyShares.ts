import type { SealedShare } from "../model/keys";
import {
  concat,
  context,
  fromB64,
  fromJson,
  type KeyPair,
  sign,
  toB64,
  utf8,
  verifyText,
} from "./primitives";
import { isBoxSignedBy, openBox, signedBox } from "./sealedBox";
import type { OwnSenderKey, ReceivedSenderKey } from "./senderKeys";

interface ShareSender {
  conversationId: string;
  userId: string;
  deviceId: string;
  identity: KeyPair;
}

/** A device with its agreement key. */
export interface DeviceKey {
  deviceId: string;
  publicKey: Uint8Array;
}

export interface OpenedShare extends ReceivedSenderKey {
  conversationId: string;
  senderUserId: string;
  senderDeviceId: string;
}

/** The account's word that a device is its own. */
export function certifyDevice(
  identity: KeyPair,
  userId: string,
  deviceId: string,
  deviceKey: Uint8Array,
): string {
  return toB64(sign(deviceStatement(userId, deviceId, deviceKey), identity.secretKey));
}

export function isCertifiedDevice(
  identityKey: Uint8Array,
  userId: string,
  deviceId: string,
  deviceKey: Uint8Array,
  certificate: string,
): boolean {
  return verifyText(certificate, deviceStatement(userId, deviceId, deviceKey), identityKey);
}

/** Hands a sender key to one device, from the position that `key` stands at. */
export function sealShare(key: OwnSenderKey, sender: ShareSender, recipient: DeviceKey): SealedShare {
  const inner = {
    cv: sender.conversationId,
    sk: key.keyId,
    it: key.iteration,
    ck: toB64(key.chainKey),
    sp: toB64(key.signing.publicKey),
  };
  const route = { su: sender.userId, sd: sender.deviceId, to: recipient.deviceId };
  const text = utf8(JSON.stringify(inner));
  return { v: 1, ...route, ...signedBox(text, recipient.publicKey, purposeOf(route), sender.identity) };
}

export function openShare(
  share: SealedShare,
  own: { deviceId: string; agreement: KeyPair },
  senderIdentityKey: Uint8Array,
): OpenedShare {
  if (share.v !== 1 || share.to !== own.deviceId) throw new Error("Share is not for this device");
  const purpose = purposeOf(share);
  if (!isBoxSignedBy(share, senderIdentityKey, purpose)) throw new Error("Share is not signed by the sender");
  const key = readSenderKey(fromJson(openBox(share, own.agreement, purpose)));
  return { ...key, senderUserId: share.su, senderDeviceId: share.sd };
}

/** Checked here, since a member can sign and seal anything: the database would fail on it at every try. */
function readSenderKey(inner: unknown): ReceivedSenderKey & { conversationId: string } {
  const { cv, sk, it, ck, sp } = Object(inner) as Record<string, unknown>;
  if (typeof cv === "string" && typeof sk === "string" && typeof ck === "string" && typeof sp === "string") {
    const chainKey = fromB64(ck);
    const signingPublic = fromB64(sp);
    if (isIteration(it) && chainKey.length === 32 && signingPublic.length === 32) {
      return { conversationId: cv, keyId: sk, iteration: it, chainKey, signingPublic };
    }
  }
  throw new Error("Share is malformed");
}

function isIteration(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

function deviceStatement(userId: string, deviceId: string, deviceKey: Uint8Array) {
  return concat(context("tolvex-device-v1", userId, deviceId), deviceKey);
}

function purposeOf({ su, sd, to }: Pick<SealedShare, "su" | "sd" | "to">) {
  return context("tolvex-share-v1", su, sd, to);
}
