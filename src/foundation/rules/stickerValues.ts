import { isFilledText, isJsonObject } from "../../model/json";
import { LIMITS } from "../../model/limits";

export const STICKER_PACK = "tolvex";

/** In the order of the tray. */
export const STICKER_IDS = [
  "hi",
  "lol",
  "love",
  "thumbs-up",
  "clap",
  "party",
  "on-my-way",
  "cool",
  "kiss",
  "coffee",
  "thinking",
  "shocked",
  "sad",
  "grumpy",
  "sleepy",
  "peek",
] as const;
export type StickerId = (typeof STICKER_IDS)[number];

export const MAX_RECENT_STICKERS = 8;
export const MAX_MY_STICKERS = LIMITS.MAX_MY_STICKERS;

export interface MySticker {
  id: string;
  /** A file name in the account's stickers folder. */
  file: string;
  width: number;
  height: number;
  /** Of imported pictures, so that the same one is not imported twice. */
  hash?: string;
  /** Named by the picture itself; the sticker search finds it by them. */
  emoji?: string[];
  /** The sealed copy on the service; `listed` once the key backup knows it. */
  backup?: { blob: string; key: string; nonce: string; listed: boolean };
}

/** A deleted sticker whose backup still has to go. */
export interface GoneSticker {
  id: string;
  blob: string;
}

export function isStickerId(value: unknown): value is StickerId {
  return STICKER_IDS.some((id) => id === value);
}

/** The distinct built-in ids of a stored list. */
export function stickerIdsFrom(stored: unknown, max = Number.POSITIVE_INFINITY): StickerId[] {
  const ids = Array.isArray(stored) ? stored.filter(isStickerId) : [];
  return [...new Set(ids)].slice(0, max);
}

export function withRecentSticker(recent: string[], id: string): StickerId[] {
  return stickerIdsFrom([id, ...recent], MAX_RECENT_STICKERS);
}

export function toggledFavorite(favorites: string[], id: string): string[] {
  return favorites.includes(id)
    ? favorites.filter((other) => other !== id)
    : stickerIdsFrom([id, ...favorites]);
}

/** The built-in sticker that a message shows. */
export function stickerIdOf(message: {
  kind: string;
  content: unknown;
  undecryptable?: boolean;
}): StickerId | null {
  const { kind, content, undecryptable } = message;
  if (kind !== "sticker" || undecryptable || !isJsonObject(content)) return null;
  return content.pack === STICKER_PACK && isStickerId(content.sticker) ? content.sticker : null;
}

/** A damaged record is dropped whole and the others stay. */
export function myStickersFrom(stored: unknown): MySticker[] {
  const byId = new Map<string, MySticker>();
  for (const sticker of Array.isArray(stored) ? stored.filter(isMySticker) : []) {
    if (!byId.has(sticker.id)) byId.set(sticker.id, sticker);
  }
  return [...byId.values()].slice(0, MAX_MY_STICKERS);
}

export function goneStickersFrom(stored: unknown): GoneSticker[] {
  const isGone = (value: unknown): value is GoneSticker =>
    isJsonObject(value) && isFilledText(value.id) && isFilledText(value.blob);
  return Array.isArray(stored) ? stored.filter(isGone) : [];
}

function isMySticker(value: unknown): value is MySticker {
  if (!isJsonObject(value)) return false;
  const { id, file, width, height, hash, emoji, backup } = value;
  return (
    typeof id === "string" &&
    typeof file === "string" &&
    /^[A-Za-z0-9_-]+\.(?:png|webp|jpg|gif)$/.test(file) &&
    typeof width === "number" &&
    typeof height === "number" &&
    (hash === undefined || typeof hash === "string") &&
    (emoji === undefined || isEmojiList(emoji)) &&
    (backup === undefined || isBackup(backup))
  );
}

function isEmojiList(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.length <= 8 &&
    value.every((emoji) => typeof emoji === "string" && emoji.length <= 16)
  );
}

function isBackup(value: unknown): boolean {
  return (
    isJsonObject(value) && isFilledText(value.blob) && isFilledText(value.key) && isFilledText(value.nonce)
  );
}
