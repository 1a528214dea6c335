/*
 * Finds a sticker's emoji without parsing the picture format: it searches the raw bytes for the
 * quoted key, takes what lies between the next brackets and reads that as JSON. A missing,
 * overlong or broken list gives an empty array, never an error.
 */
import { utf8Decode } from "../foundation/utf8";

const KEY = Array.from('"emojis"', (letter) => letter.charCodeAt(0));
const [OPENING, CLOSING] = [0x5b, 0x5d]; // [ and ]
const MAX_LIST_BYTES = 512;

export const MAX_STICKER_EMOJI = 8;
export const MAX_EMOJI_LENGTH = 16;

/** Sticker files often name the emoji that they stand for: a small JSON list somewhere among their metadata. */
export function stickerEmojiOf(bytes: Uint8Array): string[] {
  const key = indexOfKey(bytes);
  const start = key < 0 ? -1 : bytes.indexOf(OPENING, key);
  const end = start < 0 ? -1 : bytes.indexOf(CLOSING, start);
  if (end < 0 || end - start > MAX_LIST_BYTES) return [];
  return parseList(bytes.subarray(start, end + 1))
    .filter(isEmojiText)
    .slice(0, MAX_STICKER_EMOJI);
}

function indexOfKey(bytes: Uint8Array): number {
  let start = bytes.indexOf(KEY[0]);
  // Past the end `bytes` gives undefined, which equals no letter, so a key cut off there is no
  // match and the search ends at -1.
  while (start >= 0 && !KEY.every((byte, index) => bytes[start + index] === byte)) {
    start = bytes.indexOf(KEY[0], start + 1);
  }
  return start;
}

function parseList(bytes: Uint8Array): unknown[] {
  try {
    const list: unknown = JSON.parse(utf8Decode(bytes));
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

function isEmojiText(value: unknown): value is string {
  return (
    typeof value === "string" && value.length <= MAX_EMOJI_LENGTH && /\p{Extended_Pictographic}/u.test(value)
  );
}
