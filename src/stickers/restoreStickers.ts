import { db } from "../db/connection";
import { forgetNotes, note, noted } from "../db/notes";
import { accountInUse } from "../foundation/accountInUse";
import { usePrefsStore } from "../foundation/prefs";
import { MAX_MY_STICKERS, type MySticker, myStickersFrom } from "../foundation/rules/stickerValues";
import { openSealed } from "../media-pipeline/sealedMedia";
import { fileStore } from "../platform/fileStore";
import { type BackedUpSticker, stickersFrom } from "./backupRecords";
import { stickerFile, stickerMime } from "./myStickers";
import { takingTurns } from "./turns";

/** Stickers of the backup whose pictures are still to come: this may take a while, and the app may be closed. */
const AWAITED = "stickers.awaited";
const AT_ONCE = 8;
const RETRY_AFTER_MS = 10 * 60_000;

let fetching: Promise<number> | null = null;
let lastFetchAt = Number.NEGATIVE_INFINITY;

/** Brings the stickers of opened backup records back, and answers how many. */
export async function restoreStickers(records: unknown[]): Promise<number> {
  const { myStickers, goneStickers } = usePrefsStore.getState();
  const known = new Set([...myStickers, ...goneStickers].map(({ id }) => id));
  const missing = stickersFrom(records).filter(({ id }) => !known.has(id));
  saveAwaited([...awaited(), ...missing].sort(newestFirst));
  // One that still runs may belong to whoever was signed in before.
  await fetching?.catch(() => {});
  return fetchAwaited();
}

/** What an earlier restore could not fetch. Now and then: some of it may be gone for good. */
export async function resumeRestore() {
  if (Date.now() - lastFetchAt > RETRY_AFTER_MS) await fetchAwaited();
}

function fetchAwaited(): Promise<number> {
  fetching ??= fetchPictures().finally(() => {
    lastFetchAt = Date.now();
    fetching = null;
  });
  return fetching;
}

async function fetchPictures(): Promise<number> {
  const { isCurrent } = accountInUse();
  const tried = new Set<string>();
  let count = 0;
  for (;;) {
    const part = awaited()
      .filter(({ id }) => !tried.has(id))
      .slice(0, AT_ONCE);
    if (part.length === 0) break;
    for (const { id } of part) tried.add(id);
    const fetched = await Promise.all(part.map(fetchPicture));
    await fileStore.saved();
    if (!isCurrent()) return count;
    const here = part.filter((_, index) => fetched[index]);
    addRestored(here);
    saveAwaited(awaited().filter(({ id }) => !here.some((sticker) => sticker.id === id)));
    count += here.length;
  }
  // Some of the others may be lost: a full disk keeps a browser's files only until the next reload.
  const giveTurn = takingTurns();
  for (const sticker of usePrefsStore.getState().myStickers.filter(isBackedUp)) {
    if (isCurrent()) await fetchPicture(sticker);
    await giveTurn();
  }
  return count;
}

/** Also true when it is here already. */
async function fetchPicture(sticker: BackedUpSticker): Promise<boolean> {
  const { blob, key, nonce } = sticker.backup;
  const place = stickerFile(sticker);
  try {
    if (fileStore.size(place) === null) {
      // Moved, since a copy that a full disk cut short would pass for the picture next time.
      fileStore.move(await openSealed({ blobId: blob, key, nonce, mime: stickerMime(sticker) }), place);
    }
    return true;
  } catch {
    return false; // it stays awaited
  }
}

function addRestored(stickers: MySticker[]) {
  const { myStickers, set } = usePrefsStore.getState();
  const missing = stickers.filter(({ id }) => !myStickers.some((sticker) => sticker.id === id));
  if (missing.length === 0) return;
  set({ myStickers: [...myStickers, ...missing].sort(newestFirst).slice(0, MAX_MY_STICKERS) });
}

function newestFirst(a: MySticker, b: MySticker) {
  return a.id < b.id ? 1 : -1;
}

function awaited(): BackedUpSticker[] {
  return myStickersFrom(JSON.parse(noted(db, AWAITED) ?? "[]")).filter(isBackedUp);
}

function isBackedUp(sticker: MySticker): sticker is BackedUpSticker {
  return sticker.backup !== undefined;
}

function saveAwaited(stickers: BackedUpSticker[]) {
  if (stickers.length === 0) forgetNotes(db, AWAITED);
  else note(db, AWAITED, JSON.stringify(stickers));
}
