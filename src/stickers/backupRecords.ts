import { z } from "zod";
import { sha256, toB64, utf8 } from "../crypto/primitives";
import { openBackup, sealBackup } from "../crypto/recovery";
import type { MySticker } from "../foundation/rules/stickerValues";
import { extensionOf } from "../media-pipeline/fileNames";
import { isSafeBlobId } from "../model/blobId";
import { isJsonObject } from "../model/json";
import type { BackupEntry } from "../model/keys";
import { text } from "../model/scalars";
import { MAX_EMOJI_LENGTH, MAX_STICKER_EMOJI } from "./stickerEmoji";

/** A sticker whose sealed picture lies at the service. */
export type BackedUpSticker = MySticker & Required<Pick<MySticker, "backup">>;

/** What the key backup says of a sticker. The blob, its key and the beginning of its nonces open the picture. */
const StickerRecord = z.object({
  i: z.string().refine(isSafeBlobId),
  f: z.enum(["png", "webp", "jpg", "gif"]),
  w: z.number(),
  h: z.number(),
  x: text(1, 64).optional().catch(undefined),
  e: z.array(text(0, MAX_EMOJI_LENGTH)).optional().catch(undefined),
  b: z.string().refine(isSafeBlobId),
  k: text(1, 64),
  n: text(1, 64),
});

const KIND = "sticker";

/** Always the same for one sticker, so that a new entry takes the place of the last one. */
function stickerEntryId(stickerId: string): string {
  return toB64(sha256(utf8(`${KIND}\0${stickerId}`)));
}

export function sealStickerEntry(recoveryKey: Uint8Array, sticker: BackedUpSticker): BackupEntry {
  const { id, file, width, height, hash, emoji, backup } = sticker;
  return sealed(recoveryKey, {
    ...{ i: id, f: extensionOf(file), w: width, h: height },
    ...(hash && { x: hash }),
    ...(emoji?.length && { e: emoji }),
    ...{ b: backup.blob, k: backup.key, n: backup.nonce },
  });
}

/** Entries can't be taken out of the backup, but replaced by one that says so. */
export function sealGoneEntry(recoveryKey: Uint8Array, id: string): BackupEntry {
  return sealed(recoveryKey, { i: id, gone: true });
}

/** Null unless the entry holds a sticker and stands under that sticker's own id. */
export function openStickerEntry(recoveryKey: Uint8Array, entry: BackupEntry): { i: string } | null {
  try {
    const record = openBackup(recoveryKey, KIND, entry.id, entry);
    const isOwn =
      isJsonObject(record) && typeof record.i === "string" && stickerEntryId(record.i) === entry.id;
    return isOwn ? (record as { i: string }) : null;
  } catch {
    return null; // of another kind, or forged
  }
}

/** The stickers among opened records, without those that were deleted. */
export function stickersFrom(records: unknown[]): BackedUpSticker[] {
  const gone = new Set(records.filter(isJsonObject).flatMap(({ i, gone }) => (gone === true ? [i] : [])));
  return records.flatMap((record) => {
    const { data } = StickerRecord.safeParse(record);
    return data && !gone.has(data.i) ? [stickerFrom(data)] : [];
  });
}

function stickerFrom({ i, f, w, h, x, e, b, k, n }: z.infer<typeof StickerRecord>): BackedUpSticker {
  return {
    ...{ id: i, file: `${i}.${f}`, width: w, height: h },
    ...(x && { hash: x }),
    ...(e?.length && { emoji: e.slice(0, MAX_STICKER_EMOJI) }),
    backup: { blob: b, key: k, nonce: n, listed: true },
  };
}

function sealed(recoveryKey: Uint8Array, record: { i: string } & Record<string, unknown>): BackupEntry {
  const id = stickerEntryId(record.i);
  return { id, ...sealBackup(recoveryKey, KIND, id, record) };
}
