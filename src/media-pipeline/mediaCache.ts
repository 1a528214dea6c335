import type { MediaRef } from "../db/contentMedia";
import { isSafeBlobId } from "../model/blobId";
import { DOWNLOADED, isWorkFile, UNFINISHED } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { pictureCache } from "../platform/pictureCache";
import { FOLDERS } from "./accountFolders";
import { mediaUrl } from "./mediaAddress";

export const OPENED_DIR = FOLDERS.opened;
export const FILES_DIR = FOLDERS.files;
export const SHARE_DIR = FOLDERS.share;

export const MEDIA_CACHE_CAP_BYTES = 512 * 1024 * 1024;

/** In bytes; by blob id. */
export interface MediaUsage {
  total: number;
  byBlob: Map<string, number>;
}

/** A file right inside one of the folders, or a folder there with all that is in it. */
interface CacheEntry {
  place: string;
  name: string;
  blobId: string;
  size: number;
  modifiedAt: number;
  /** The app stopped while it was written. */
  isUnfinished: boolean;
}

export const EXTENSIONS: Record<string, string> = {
  "image/jpeg": "jpg",
  "image/png": "png",
  "image/webp": "webp",
  "image/gif": "gif",
  "image/heic": "heic",
  "video/mp4": "mp4",
  "video/quicktime": "mov",
  "video/webm": "webm",
  "audio/mp4": "m4a",
  "audio/m4a": "m4a",
  "audio/aac": "aac",
  "audio/mpeg": "mp3",
  "audio/webm": "webm",
  "application/pdf": "pdf",
};

const MAX_FORGOTTEN = 1000;
/** When each blob was last forgotten, in ms. */
const forgottenAt = new Map<string, number>();

/** Openings under way, by blob id: their work files must stay. */
export const openings = new Map<string, Promise<string>>();

/** Folders right inside the ones above that are being filled: no trim takes them. */
export const beingFilled = new Set<string>();

export function extensionFor(mime: string): string {
  return Object.hasOwn(EXTENSIONS, mime) ? EXTENSIONS[mime] : "bin";
}

/** Where the plain copy of a sealed blob lies, if there is one. */
export function openedFile({ blobId, mime }: MediaRef): string {
  if (!isSafeBlobId(blobId)) throw new Error("Not a blob id");
  return `${OPENED_DIR}/${blobId}.${extensionFor(mime)}`;
}

/** For work that began at `time`: its result must not be kept. */
export function forgottenSince(blobId: string, time: number): boolean {
  return (forgottenAt.get(blobId) ?? Number.NEGATIVE_INFINITY) >= time;
}

/** Drops every local copy of what deleted messages held. */
export function forgetMedia(media: MediaRef[]) {
  const named = media.filter(({ blobId }) => isSafeBlobId(blobId));
  if (named.length === 0) return;
  if (forgottenAt.size > MAX_FORGOTTEN) forgottenAt.clear();
  const shared = listed(SHARE_DIR);
  for (const blob of named) {
    const opened = openedFile(blob);
    const places = [opened, opened + UNFINISHED, `${OPENED_DIR}/${blob.blobId}${DOWNLOADED}`];
    const copies = shared.filter(({ name }) => name.startsWith(`${blob.blobId}.`));
    places.push(`${FILES_DIR}/${blob.blobId}`, ...copies.map(({ name }) => `${SHARE_DIR}/${name}`));
    for (const place of places) remove(place);
    noteForgotten(blob.blobId);
  }
}

export function forgetBlobs(blobIds: Set<string>) {
  if (blobIds.size === 0) return;
  for (const entry of cacheEntries()) if (blobIds.has(entry.blobId)) remove(entry.place);
  for (const blobId of blobIds) noteForgotten(blobId);
}

export function mediaUsage(): MediaUsage {
  const usage: MediaUsage = { total: 0, byBlob: new Map() };
  for (const { blobId, size } of cacheEntries()) {
    usage.total += size;
    usage.byBlob.set(blobId, (usage.byBlob.get(blobId) ?? 0) + size);
  }
  return usage;
}

export async function clearAllMedia() {
  for (const { place } of cacheEntries()) remove(place);
  await pictureCache.clear().catch(() => {}); // what is left there costs space only
}

/** Oldest first, until the rest fits. Answers how many entries went. */
export function trimMediaCache(maxBytes = MEDIA_CACHE_CAP_BYTES): number {
  const isLeftOver = (entry: CacheEntry) => entry.isUnfinished && !openings.has(entry.blobId);
  const entries = cacheEntries().filter(({ place }) => !beingFilled.has(place));
  const kept = entries.filter((entry) => !isLeftOver(entry)).sort((a, b) => a.modifiedAt - b.modifiedAt);
  const unneeded = entries.filter(isLeftOver);
  let bytes = kept.reduce((sum, { size }) => sum + size, 0);
  for (const entry of kept) {
    if (bytes <= maxBytes) break;
    unneeded.push(entry);
    bytes -= entry.size;
  }
  for (const { place } of unneeded) remove(place);
  return unneeded.length;
}

function cacheEntries(): CacheEntry[] {
  const entries = new Map<string, CacheEntry>();
  for (const folder of [OPENED_DIR, FILES_DIR, SHARE_DIR]) {
    for (const { name: path, size, modifiedAt } of listed(folder)) {
      const [name] = path.split("/", 1);
      const place = `${folder}/${name}`;
      const entry = entries.get(place) ?? {
        place,
        name,
        blobId: name.split(".", 1)[0],
        size: 0,
        modifiedAt: 0,
        isUnfinished: false,
      };
      entry.size += size;
      entry.modifiedAt = Math.max(entry.modifiedAt, modifiedAt);
      // Opened attachments lie there under the names that their senders gave them.
      if (isWorkFile(folder === FILES_DIR ? name : path)) entry.isUnfinished = true;
      entries.set(place, entry);
    }
  }
  return [...entries.values()];
}

function listed(folder: string) {
  try {
    return fileStore.list(folder);
  } catch {
    return [];
  }
}

function remove(place: string) {
  try {
    fileStore.delete(place);
  } catch {
    // It stays until the next trim.
  }
}

function noteForgotten(blobId: string) {
  forgottenAt.set(blobId, Date.now());
  for (const thumb of [false, true]) pictureCache.forget(mediaUrl(blobId, { thumb })).catch(() => {});
}
