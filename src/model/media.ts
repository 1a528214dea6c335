/*
 * Zod schemas, paired with types inferred under the same names, for uploaded files, for the
 * openings of a view-once message and for finding GIFs page by page. A GifsQuery is answered by a
 * GifsResponse, whose `next` goes back as the `offset` of the following query until it is null.
 */
import { z } from "zod";
import { AppLanguage } from "./account";
import { BlobPurpose } from "./enumerations";
import { LIMITS } from "./limits";
import { IsoDate, trimmedText, Uuid } from "./scalars";

/** An uploaded file. */
export const BlobView = z.object({
  id: Uuid,
  purpose: BlobPurpose,
  mime: z.string(),
  /** Bytes */
  size: z.int().nonnegative(),
  width: z.int().positive().nullable(),
  height: z.int().positive().nullable(),
  durationMs: z.int().nonnegative().nullable(),
  thumbBlobId: Uuid.nullable(),
  createdAt: IsoDate,
});
export type BlobView = z.infer<typeof BlobView>;

/** Who opened a view-once message, and when. */
export const ViewOnceOpensResponse = z.object({
  opens: z.array(z.object({ userId: Uuid, openedAt: IsoDate })),
});
export type ViewOnceOpensResponse = z.infer<typeof ViewOnceOpensResponse>;

/**
 * `partial` makes all three fields optional, so an empty query is valid. Coercion lets `offset`
 * arrive as the text of a query string: "20" becomes 20, while "-1" and "1.5" are refused.
 */
export const GifsQuery = z
  .object({
    q: trimmedText(0, LIMITS.MAX_GIF_QUERY_CHARS),
    offset: z.coerce.number().int().min(0).max(LIMITS.MAX_GIF_OFFSET),
    lang: AppLanguage,
  })
  .partial();
export type GifsQuery = z.infer<typeof GifsQuery>;

export const GifRendition = z.enum(["preview", "full"]);
export type GifRendition = z.infer<typeof GifRendition>;

export const GifPicture = z.object({
  /** On the server that answered, and only with the bearer token. */
  path: z.string(),
  width: z.int().positive(),
  height: z.int().positive(),
});
export type GifPicture = z.infer<typeof GifPicture>;

/**
 * Both renditions are required, so a GIF that lacks one fails the parse of the whole GifsResponse.
 */
export const GifView = z.object({
  id: z.string(),
  title: z.string(),
  preview: GifPicture,
  full: GifPicture,
});
export type GifView = z.infer<typeof GifView>;

export const GifsResponse = z.object({
  gifs: z.array(GifView),
  /** The next page's `offset`, null on the last one. */
  next: z.int().nullable(),
});
export type GifsResponse = z.infer<typeof GifsResponse>;
