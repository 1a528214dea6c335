/*
 * Schemas for moments: how one is created, how it is shown, who viewed it, how it is reacted to
 * and which friends count as close. A CreateMomentRequest carries its content either in the clear
 * or sealed, and a MomentView has room for both forms. The types are inferred from the parsed
 * result, so a field with a default is present in the type even when the sender left it out.
 */
import { z } from "zod";
import { ItemKeyShare, SealedItem } from "./itemKeys";
import { LIMITS } from "./limits";
import { base64UrlText, IsoDate, text, trimmedText, Uuid } from "./scalars";

export const MomentKind = z.enum(["photo", "text"]);
export type MomentKind = z.infer<typeof MomentKind>;

/** "close" is for close friends only. */
export const MomentAudience = z.enum(["everyone", "close"]);
export type MomentAudience = z.infer<typeof MomentAudience>;

export const MomentBackground = z.enum(["violet", "sunset", "ocean", "forest", "candy", "night"]);
export type MomentBackground = z.infer<typeof MomentBackground>;

/**
 * Both `key` and `identityKey` must be sent even when there is nothing to give: null is accepted,
 * a missing member is not.
 */
export const SealedMoment = z.object({
  item: SealedItem,
  /** The moment's key sealed to this device, null while it has none. */
  key: ItemKeyShare.nullable(),
  /** The author's, against which the key is verified. */
  identityKey: base64UrlText(0, 64).nullable(),
});
export type SealedMoment = z.infer<typeof SealedMoment>;

/**
 * Fields with a default may be missing from the input: a moment without `kind` reads as a photo,
 * one without `audience` as meant for everyone. The other nullable fields, such as `caption`, have
 * to be there, if only as null.
 */
export const MomentView = z.object({
  id: Uuid,
  userId: Uuid,
  kind: MomentKind.default("photo"),
  blobId: Uuid.nullable(),
  thumbBlobId: Uuid.nullable(),
  width: z.int().positive().nullable(),
  height: z.int().positive().nullable(),
  caption: z.string().nullable(),
  text: z.string().nullable().default(null),
  background: MomentBackground.nullable().default(null),
  audience: MomentAudience.default("everyone"),
  createdAt: IsoDate,
  expiresAt: IsoDate,
  viewed: z.boolean(),
  viewCount: z.int().nonnegative().nullable(),
  myReaction: z.string().nullable().default(null),
  reactionCount: z.int().nonnegative().nullable().default(null),
  sealed: SealedMoment.optional(),
});
export type MomentView = z.infer<typeof MomentView>;

/**
 * A photo needs its `blobId` even when sealed, whereas a text is satisfied by `sealed` alone or by
 * `text` together with `background`. A sealed request must also bring its `id` and no caption,
 * text or background; `audience` stays readable beside the seal. Both rules test for truthiness,
 * so an empty caption counts as absent.
 */
export const CreateMomentRequest = z
  .object({
    kind: MomentKind.default("photo"),
    blobId: Uuid.optional(),
    caption: trimmedText(0, LIMITS.MAX_MOMENT_CAPTION_CHARS).optional(),
    text: trimmedText(1, LIMITS.MAX_MOMENT_TEXT_CHARS).optional(),
    background: MomentBackground.optional(),
    audience: MomentAudience.default("everyone"),
    /** Chosen by the app for a sealed moment, whose content is bound to it. */
    id: Uuid.optional(),
    sealed: z.object({ item: SealedItem, keys: z.array(ItemKeyShare).max(LIMITS.MAX_KEY_SHARES) }).optional(),
  })
  .refine(
    ({ kind, blobId, sealed, text, background }) =>
      kind === "photo" ? blobId : sealed || (text && background),
    "A photo Moment needs its picture, a text Moment its words and backdrop",
  )
  .refine(
    ({ sealed, id, caption, text, background }) => !sealed || (id && !caption && !text && !background),
    "A sealed Moment keeps its words inside",
  );
export type CreateMomentRequest = z.infer<typeof CreateMomentRequest>;

/**
 * A single moment that does not fit, for instance with an unknown `background`, makes the parse of
 * the entire list fail.
 */
export const MomentsResponse = z.object({ moments: z.array(MomentView) });
export type MomentsResponse = z.infer<typeof MomentsResponse>;

export const MomentViewersResponse = z.object({
  viewers: z.array(z.object({ userId: Uuid, viewedAt: IsoDate, emoji: z.string().nullable().default(null) })),
});
export type MomentViewersResponse = z.infer<typeof MomentViewersResponse>;

/** null takes the reaction back. */
export const ReactMomentRequest = z.object({ emoji: text(1, LIMITS.MAX_REACTION_CHARS).nullable() });
export type ReactMomentRequest = z.infer<typeof ReactMomentRequest>;

export const CloseFriendsResponse = z.object({ userIds: z.array(Uuid) });
export type CloseFriendsResponse = z.infer<typeof CloseFriendsResponse>;

/** The whole new list. */
export const SetCloseFriendsRequest = z.object({
  userIds: z.array(Uuid).max(LIMITS.MAX_CLOSE_FRIENDS),
});
export type SetCloseFriendsRequest = z.infer<typeof SetCloseFriendsRequest>;
