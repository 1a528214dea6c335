/*
 * Turns a moment's content into a sealed item and back. Sealing encodes it as JSON bytes for
 * sealItem; opening parses what openItem returns and checks it against the schema. Both directions
 * build their scope from the moment's id and its owner's user id, so the two must match.
 */
import { z } from "zod";
import type { SealedItem } from "../model/itemKeys";
import { LIMITS } from "../model/limits";
import { MomentBackground, MomentKind } from "../model/moments";
import { textUpTo } from "../model/scalars";
import { type OwnItemKey, openItem, type ReceivedItemKey, sealItem } from "./itemKeys";
import { fromJson, utf8 } from "./primitives";

/**
 * A missing side becomes null, but 0, a negative or a fraction fails the whole content.
 */
const Side = z.int().positive().nullable().default(null);

/** What the service does not get to see of a sealed moment. */
export const MomentContent = z.object({
  kind: MomentKind,
  caption: textUpTo(LIMITS.MAX_MOMENT_CAPTION_CHARS).nullable().default(null),
  text: textUpTo(LIMITS.MAX_MOMENT_TEXT_CHARS).nullable().default(null),
  background: MomentBackground.nullable().default(null),
  width: Side,
  height: Side,
  /** With what the picture, which the service holds as a sealed file, is opened. */
  file: z
    .object({ key: z.string(), nonce: z.string(), mime: textUpTo(100) })
    .nullable()
    .default(null),
});
export type MomentContent = z.infer<typeof MomentContent>;

export function sealMomentContent(
  key: OwnItemKey,
  momentId: string,
  owner: { userId: string; deviceId: string },
  content: MomentContent,
): SealedItem {
  // Nothing is validated here: a caption over the limit would be sealed, then refused on opening.
  return sealItem(momentScope(momentId, owner.userId), key, owner.deviceId, utf8(JSON.stringify(content)));
}

export function openMomentContent(
  key: ReceivedItemKey,
  momentId: string,
  ownerId: string,
  item: SealedItem,
): MomentContent {
  const opened = openItem(momentScope(momentId, ownerId), key, item);
  // Parsing also drops unknown fields and fills absent nullable ones with null.
  const content = MomentContent.safeParse(fromJson(opened));
  if (!content.success) throw new Error("Not a Moment");
  return content.data;
}

export function momentScope(momentId: string, ownerId: string) {
  return { kind: "moment", id: momentId, userId: ownerId } as const;
}
