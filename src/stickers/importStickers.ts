/*
 * Turns picked pictures and zip archives into stickers of the person's own. Each file is read in
 * turn, and what it holds goes through one shared check for room, size and duplicates before its
 * bytes are written to the sticker folder. A run gathers its new stickers in memory, and they
 * enter the preferences together at the end, also when a later file fails. A file that is no
 * sticker is counted and passed over, while an error in reading a picked file or writing a sticker
 * ends the run and reaches the caller.
 */
import { sha256 } from "../crypto/primitives";
import { accountInUse } from "../foundation/accountInUse";
import { t, tn } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { MAX_MY_STICKERS, type MySticker } from "../foundation/rules/stickerValues";
import { dropTemp } from "../media-pipeline/staging";
import { uuidv7 } from "../model/ids";
import { fileStore } from "../platform/fileStore";
import { addMyStickers, stickerFile } from "./myStickers";
import { pictureInfo, pictureKind } from "./pictureInfo";
import { stickerEmojiOf } from "./stickerEmoji";
import { takingTurns } from "./turns";
import { readingAhead, type ZipSource, zipEntries, zipEntryBytes } from "./zipEntries";

/** A picker's copy of a picture or a zip archive. */
export interface PickedFile {
  /**
   * Without a name, the ending of this address decides whether it is an archive.
   */
  uri: string;
  name?: string;
  mimeType?: string;
}

interface ImportResult {
  added: number;
  /** Pictures that were among the stickers before, or came twice. */
  already: number;
  /** What was no sticker, or could not be read. */
  skipped: number;
  /** There was no room for all. */
  full: boolean;
}

/**
 * Holds for a picked file's real size and for the size an archive states for an entry; exactly 1
 * MiB still passes.
 */
export const MAX_STICKER_BYTES = 1024 * 1024;
const MAX_EDGE = 1024;

/** Takes pictures of a sticker's size, and what is called WebP in zip archives. */
export async function importStickers(files: PickedFile[]): Promise<ImportResult> {
  const { isCurrent } = accountInUse();
  const run = new Import();
  try {
    for (const file of files) {
      // One at a time: the room left and the duplicates depend on what was taken before.
      await (isZip(file) ? run.takeArchive(file) : run.takePicture(file));
      if (run.result.full || !isCurrent()) break;
    }
  } finally {
    // Comes before the list changes: if this fails, no new sticker is listed.
    await fileStore.saved();
    // Also after a failure: what was taken until then is kept.
    if (isCurrent() && run.stickers.length > 0) addMyStickers(run.stickers);
  }
  return run.result;
}

export function importSummary({ added, already, skipped, full }: ImportResult): string {
  // Skipped files go unmentioned when nothing was added. A full list is named first, as the person
  // can do something about it.
  if (added === 0) {
    if (full) return t("My stickers is full: delete some to make room.");
    return already > 0
      ? t("No new stickers: they were all in My stickers already.")
      : t("No stickers in what you chose.");
  }
  const parts = [tn(added, "1 sticker added to My stickers", "{count} stickers added to My stickers")];
  if (already > 0) parts.push(tn(already, "1 was there already", "{count} were there already"));
  if (skipped > 0) parts.push(tn(skipped, "1 was not a sticker", "{count} were not stickers"));
  if (full) parts.push(t("My stickers is full"));
  return parts.join(" · ");
}

/** Deletes the picker's copies. */
export function forgetPicked(files: PickedFile[]) {
  for (const { uri } of files) dropTemp(uri);
}

class Import {
  readonly stickers: MySticker[] = [];
  readonly result: ImportResult = { added: 0, already: 0, skipped: 0, full: false };
  /**
   * Stickers without a hash add undefined here, which equals no computed hash.
   */
  private readonly hashes = new Set(usePrefsStore.getState().myStickers.map(({ hash }) => hash));
  private readonly giveTurn = takingTurns();

  async takePicture({ uri }: PickedFile) {
    const file = await fileStore.read(uri);
    try {
      // Checked before reading, so a huge file is not loaded into memory.
      if (file.size > MAX_STICKER_BYTES) this.result.skipped++;
      else await this.take(await file.read(0, file.size));
    } finally {
      file.close();
    }
    await this.giveTurn();
  }

  async takeArchive({ uri }: PickedFile) {
    const file = await fileStore.read(uri);
    const archive = readingAhead(file);
    try {
      const entries = await zipEntries(archive).catch(() => null);
      // An archive whose directory can't be read counts as one skipped file, however many it
      // holds.
      if (!entries) this.result.skipped++;
      for (const entry of entries ?? []) {
        // Before the name is checked, so that a long row of entries to pass over gives turns as
        // well.
        await this.giveTurn();
        if (!/\.webp$/i.test(entry.name) || entry.size > MAX_STICKER_BYTES) continue;
        await this.take(await bytesOf(archive, entry));
        if (this.result.full) return;
      }
    } finally {
      file.close();
    }
  }

  /**
   * Room is checked first, so with a full list even a duplicate or a broken picture reports
   * "full". Null stands for an entry that could not be unpacked and is counted as skipped.
   */
  private async take(bytes: Uint8Array | null) {
    const { result, stickers, hashes } = this;
    if (usePrefsStore.getState().myStickers.length + stickers.length >= MAX_MY_STICKERS) {
      result.full = true;
      return;
    }
    const info = bytes && pictureInfo(bytes);
    // A size of 0, as read from a PNG that is cut short, is refused here too.
    if (!info || !isStickerEdge(info.width) || !isStickerEdge(info.height)) {
      result.skipped++;
      return;
    }
    const hash = hashOf(bytes);
    if (hashes.has(hash)) {
      result.already++;
      return;
    }
    const { ext, width, height } = info;
    const id = uuidv7();
    const emoji = stickerEmojiOf(bytes);
    const sticker = { id, file: `${id}.${ext}`, width, height, hash, ...(emoji.length > 0 && { emoji }) };
    // As it is, so that what moves keeps moving.
    await write(stickerFile(sticker), bytes);
    // Only after the write has succeeded: a failed one leaves neither a hash nor a listed sticker.
    hashes.add(hash);
    stickers.push(sticker);
    result.added++;
  }
}

function isZip({ uri, name = uri, mimeType }: PickedFile) {
  return mimeType === "application/zip" || /\.zip$/i.test(name);
}

function bytesOf(archive: ZipSource, entry: Parameters<typeof zipEntryBytes>[1]) {
  const isPicture = (beginning: Uint8Array) => pictureKind(beginning) !== null;
  // A failure to unpack concerns this entry alone and becomes null, so the rest of the archive is
  // still taken.
  return zipEntryBytes(archive, entry, isPicture).catch(() => null);
}

function isStickerEdge(length: number) {
  return length >= 1 && length <= MAX_EDGE;
}

function hashOf(bytes: Uint8Array) {
  // The first 16 bytes of the digest as 32 hexadecimal digits; 10 becomes "0a". Stored stickers
  // are compared by this text, so another form would no longer match them.
  return Array.from(sha256(bytes).subarray(0, 16), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

async function write(place: string, bytes: Uint8Array) {
  const file = await fileStore.write(place);
  try {
    await file.append(bytes);
    await file.finish();
  } catch (error) {
    // Gives up the unfinished file, then passes the error on, which ends the import.
    file.cancel();
    throw error;
  }
}
