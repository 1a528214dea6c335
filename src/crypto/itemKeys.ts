/*
 * Seals moments and shared positions under a symmetric key paired with a signing pair, and passes
 * that key to other devices in signed boxes. The maker seals the key's public form once per
 * device; a receiver opens that share first and uses the result to open items. Both ends rebuild
 * the same context from scope, key id and device ids, so data moved to another place doesn't open.
 * A failed check throws.
 */
import type { ItemKeyShare, SealedItem } from "../model/itemKeys";
import { type LocationUpdate, LocationUpdateSchema } from "../model/location";
import type { DeviceKey } from "./keyShares";
import {
  concat,
  context,
  decrypt,
  encrypt,
  fromB64,
  fromJson,
  type KeyPair,
  randomBytes,
  sign,
  signingKeyPair,
  toB64,
  utf8,
  verifyText,
} from "./primitives";
import { isBoxSignedBy, openBox, signedBox } from "./sealedBox";

/** The key of one moment, or of one's positions in one chat, as its maker holds it. */
export interface OwnItemKey {
  keyId: string;
  key: Uint8Array;
  /**
   * The secret half stays with the maker: receivedFrom hands on the public half only, so holders
   * of the received form can decrypt items but not sign new ones.
   */
  signing: KeyPair;
}

/** The same as everybody else holds it. */
export interface ReceivedItemKey {
  keyId: string;
  key: Uint8Array;
  signingPublic: Uint8Array;
}

/** Binds an item to its place. */
export interface ItemScope {
  kind: "moment" | "location";
  /** The moment, or the chat in which the position is shared. */
  id: string;
  /** Whose moment or position it is. */
  userId: string;
}

const KEY_ID_BYTES = 12;
/**
 * openItemKey demands this length of the signing public key too, so a change here affects both.
 */
const KEY_BYTES = 32;

export function newItemKey(): OwnItemKey {
  return { keyId: toB64(randomBytes(KEY_ID_BYTES)), key: randomBytes(KEY_BYTES), signing: signingKeyPair() };
}

export function receivedFrom({ keyId, key, signing }: OwnItemKey): ReceivedItemKey {
  return { keyId, key, signingPublic: signing.publicKey };
}

export function sealItem(
  scope: ItemScope,
  key: OwnItemKey,
  deviceId: string,
  plaintext: Uint8Array,
): SealedItem {
  const purpose = itemPurpose(scope, key.keyId, deviceId);
  const { nonce, ciphertext } = encrypt(key.key, plaintext, purpose);
  // Signs what encrypt returned, so it has to come second. openItem joins the same three parts in
  // the same order.
  const signature = sign(concat(purpose, nonce, ciphertext), key.signing.secretKey);
  return {
    e2ee: 1,
    sk: key.keyId,
    dv: deviceId,
    n: toB64(nonce),
    c: toB64(ciphertext),
    sg: toB64(signature),
  };
}

export function openItem(scope: ItemScope, key: ReceivedItemKey, item: SealedItem): Uint8Array {
  if (item.sk !== key.keyId) throw new Error("Sealed with another key");
  // The device id is read from the item itself, but a changed one gives another purpose and fails
  // the signature check below.
  const purpose = itemPurpose(scope, key.keyId, item.dv);
  const sealed = { nonce: fromB64(item.n), ciphertext: fromB64(item.c) };
  // Decryption alone would not prove the maker: everybody who received the key can encrypt with
  // it.
  if (!verifyText(item.sg, concat(purpose, sealed.nonce, sealed.ciphertext), key.signingPublic)) {
    throw new Error("Not signed by the key’s maker");
  }
  return decrypt(key.key, sealed, purpose);
}

export function sealItemKey(
  scope: ItemScope,
  key: ReceivedItemKey,
  sharer: { deviceId: string; identity: KeyPair },
  device: DeviceKey,
): ItemKeyShare {
  // These ids travel outside the box, yet go into its purpose, so altering one makes the share
  // fail to open.
  const route = { sk: key.keyId, sd: sharer.deviceId, to: device.deviceId };
  const inner = utf8(JSON.stringify({ k: toB64(key.key), sp: toB64(key.signingPublic) }));
  const sealed = signedBox(inner, device.publicKey, sharePurpose(scope, route), sharer.identity);
  return { v: 1, su: scope.userId, sd: route.sd, to: route.to, sk: route.sk, ...sealed };
}

export function openItemKey(
  scope: ItemScope,
  share: ItemKeyShare,
  own: { deviceId: string; agreement: KeyPair },
  makerIdentityKey: Uint8Array,
): ReceivedItemKey {
  if (share.v !== 1 || share.to !== own.deviceId) throw new Error("Key is not for this device");
  // The purpose takes the user id from the scope, not from the share, so a differing su would go
  // unnoticed without this comparison.
  if (share.su !== scope.userId) throw new Error("Key is not from its maker");
  const purpose = sharePurpose(scope, share);
  if (!isBoxSignedBy(share, makerIdentityKey, purpose)) throw new Error("Key is not signed by its maker");

  // Object() turns null or undefined into an empty object, so destructuring doesn't throw and
  // missing fields end in the malformed error.
  const { k, sp } = Object(fromJson(openBox(share, own.agreement, purpose)));
  const [key, signingPublic] = [k, sp].map((text) => (typeof text === "string" ? fromB64(text) : null));
  if (key?.length !== KEY_BYTES || signingPublic?.length !== KEY_BYTES) throw new Error("Key is malformed");
  return { keyId: share.sk, key, signingPublic };
}

export function sealPosition(
  key: OwnItemKey,
  sharer: { conversationId: string; userId: string; deviceId: string },
  position: LocationUpdate,
): SealedItem {
  // Left-out values become null because JSON.stringify drops undefined: a position without a
  // heading is sealed with "heading":null. Other properties of the object don't get in.
  const { lat, lng, accuracyM = null, heading = null, speedMps = null, recordedAt } = position;
  const text = JSON.stringify({ lat, lng, accuracyM, heading, speedMps, recordedAt });
  return sealItem(positionScope(sharer), key, sharer.deviceId, utf8(text));
}

export function openPosition(
  sharer: { conversationId: string; userId: string },
  key: ReceivedItemKey,
  item: SealedItem,
): LocationUpdate {
  // The signature tells who wrote the text, not that it is well formed, hence the schema.
  const position = LocationUpdateSchema.safeParse(fromJson(openItem(positionScope(sharer), key, item)));
  if (!position.success) throw new Error("Not a position");
  return position.data;
}

function positionScope(sharer: { conversationId: string; userId: string }): ItemScope {
  return { kind: "location", id: sharer.conversationId, userId: sharer.userId };
}

function itemPurpose({ kind, id, userId }: ItemScope, keyId: string, deviceId: string) {
  return context(`tolvex-${kind}-v1`, id, userId, keyId, deviceId);
}

function sharePurpose(
  { kind, id, userId }: ItemScope,
  { sk, sd, to }: Pick<ItemKeyShare, "sk" | "sd" | "to">,
) {
  return context(`tolvex-${kind}-key-v1`, id, userId, sk, sd, to);
}
