import { z } from "zod";
import { LIMITS } from "./limits";
import { base64UrlText, Uuid } from "./scalars";

/** Names the key of a moment, of a live location or of a call. */
export const ItemKeyId = base64UrlText(8, 32);
export type ItemKeyId = z.infer<typeof ItemKeyId>;

/** A moment's content or a position, sealed under an item key. */
export const SealedItem = z.object({
  e2ee: z.literal(1),
  /** The item key's id */
  sk: ItemKeyId,
  /** The sealing device */
  dv: Uuid,
  /** Nonce */
  n: base64UrlText(0, 64),
  /** Ciphertext */
  c: base64UrlText(0, 4096),
  /** Signature */
  sg: base64UrlText(0, 128),
});
export type SealedItem = z.infer<typeof SealedItem>;

/** One item key, sealed to one device. */
export const ItemKeyShare = z.object({
  v: z.literal(1),
  /** Sending user and device */
  su: Uuid,
  sd: Uuid,
  /** Receiving device */
  to: Uuid,
  /** The shared key's id */
  sk: ItemKeyId,
  /** Ephemeral public key */
  e: base64UrlText(0, 64),
  /** Nonce */
  n: base64UrlText(0, 64),
  /** Ciphertext */
  c: base64UrlText(0, 1024),
  /** Signature */
  sg: base64UrlText(0, 128),
});
export type ItemKeyShare = z.infer<typeof ItemKeyShare>;

export const ShareItemKeysRequest = z.object({
  keyId: ItemKeyId,
  keys: z.array(ItemKeyShare).max(LIMITS.MAX_KEY_SHARES),
});
export type ShareItemKeysRequest = z.infer<typeof ShareItemKeysRequest>;
