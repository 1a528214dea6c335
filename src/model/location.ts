import { z } from "zod";
import { ItemKeyId, ItemKeyShare, SealedItem } from "./itemKeys";
import { LIMITS } from "./limits";
import { IsoDate, Uuid } from "./scalars";

export const LocationUpdateSchema = z.object({
  lat: z.number().min(-90).max(90),
  lng: z.number().min(-180).max(180),
  accuracyM: z.number().nonnegative().nullable().optional(),
  heading: z.number().nullable().optional(),
  speedMps: z.number().nullable().optional(),
  recordedAt: IsoDate,
});
export const LocationUpdate = LocationUpdateSchema;
export type LocationUpdate = z.infer<typeof LocationUpdateSchema>;

export const LocationBatchRequest = z.object({
  points: z.array(LocationUpdateSchema).min(1).max(LIMITS.MAX_LOCATION_BATCH),
});
export type LocationBatchRequest = z.infer<typeof LocationBatchRequest>;

/** One position, sealed once for every chat that may read it. */
export const SealedLocationsRequest = z.object({
  positions: z
    .array(z.object({ conversationId: Uuid, item: SealedItem }))
    .min(1)
    .max(LIMITS.MAX_LOCATION_BATCH),
});
export type SealedLocationsRequest = z.infer<typeof SealedLocationsRequest>;

export const StartLiveShareRequest = z.object({
  /** null shares until the user stops. */
  minutes: z.int().min(1).max(LIMITS.MAX_LIVE_SHARE_MINUTES).nullable(),
  /** The share's new key, sealed to each device that is to read the positions. */
  sealed: z.object({ keyId: ItemKeyId, keys: z.array(ItemKeyShare).max(LIMITS.MAX_KEY_SHARES) }).optional(),
});
export type StartLiveShareRequest = z.infer<typeof StartLiveShareRequest>;

export const LiveKeysResponse = z.object({
  /** Whether positions in this chat can be sealed. */
  sealable: z.boolean(),
  /** Users without keys, for whom sealing still waits. */
  waitingFor: z.array(Uuid),
  /** The key that the service holds for the asking user's share. */
  keyId: ItemKeyId.nullable(),
  /** The devices that have this key. */
  holders: z.array(z.object({ deviceId: Uuid, userId: Uuid })),
});
export type LiveKeysResponse = z.infer<typeof LiveKeysResponse>;
