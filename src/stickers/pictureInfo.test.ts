/*
 * Measures hand-built file beginnings of each picture kind, with sizes that show byte order, bit
 * masks and the walk through JPEG segments. A second table appends text to a tiny picture and
 * checks which emoji are read from it.
 */
import { expect, test } from "vitest";
import { pictureInfo } from "./pictureInfo";
import { stickerEmojiOf } from "./stickerEmoji";
import { picture, realSticker } from "./testing/pictures";

/** "RIFF", hexadecimal bytes and gaps of so many zeros, in a row. */
function file(...parts: (string | number)[]) {
  const bytes = parts.map((part) => {
    if (typeof part === "number") return Buffer.alloc(part);
    // Pairs of lowercase hexadecimal digits become bytes, anything else its own letters: "00 02"
    // gives two bytes, "RIFF" four.
    return /^([0-9a-f]{2} ?)+$/.test(part) ? Buffer.from(part.replaceAll(" ", ""), "hex") : Buffer.from(part);
  });
  return new Uint8Array(Buffer.concat(bytes));
}

/**
 * The gap is the RIFF size field, which is not looked at.
 */
const WEBP = ["RIFF", 4, "WEBP"] as const;
/**
 * Length 17, 8 bits a sample, then the height 0x0100 before the width 0x0200.
 */
const SOF = "00 11 08 01 00 02 00"; // 512 wide, 256 high

// In the high lossless case 0xc05f keeps its low 14 bits, 95, so the width is 96; 0x0fffc0 shifted
// by 6 is 16383, so the height is 16384. A segment length of 0 moves the JPEG walk on by 2 bytes
// to a zero, which ends it instead of looping.
test.each<[string, Uint8Array, [string, number, number] | null]>([
  ["a sticker of the app", realSticker("hi"), ["webp", 512, 512]],
  ["extended WebP", file(...WEBP, "VP8X", 8, "ff 01 00 ff 01 00"), ["webp", 512, 512]],
  ["lossy WebP with scale bits", file(...WEBP, "VP8 ", 10, "00 c2 60 00"), ["webp", 512, 96]],
  ["lossless WebP", file(...WEBP, "VP8L", 5, "ff c1 07 00"), ["webp", 512, 32]],
  ["high lossless WebP", file(...WEBP, "VP8L", 5, "5f c0 ff 0f"), ["webp", 96, 16384]],
  ["another part of a WebP", file(...WEBP, "ALPH", 20), null],
  ["another RIFF file", file("RIFF", 4, "WAVE", 20), null],
  ["PNG", file("89", "PNG", 12, "00 00 02 00 00 00 01 00"), ["png", 512, 256]],
  ["PNG without its size", file("89", "PNG", 4), ["png", 0, 0]],
  ["GIF", file("GIF89a", "00 02 00 01"), ["gif", 512, 256]],
  ["JPEG after a long segment", file("ff d8 ff e1 10 00", 4094, "ff c0", SOF, 9), ["jpg", 512, 256]],
  ["progressive JPEG after a table", file("ff d8 ff c4 00 02 ff c2", SOF, 9), ["jpg", 512, 256]],
  ["JPEG that ends in a segment", file("ff d8 ff e1 ff ff", 20), null],
  ["JPEG whose segments have no length", file("ff d8", "ff e1 00 00 ".repeat(9).trim()), null],
  ["nothing", file(), null],
])("measures %s", (_name, bytes, expected) => {
  const info = pictureInfo(bytes);
  expect(info && [info.ext, info.width, info.height]).toEqual(expected);
});

// Expected are at most 8 emoji. Numbers, plain letters and empty texts are left out, and a list
// that is not closed gives none.
test.each<[string, string[]]>([
  ['{"emojis" : ["❤️","😂"]}', ["❤️", "😂"]],
  [`"emojis":${JSON.stringify(Array(12).fill("😀"))}`, Array(8).fill("😀")],
  ['"emoji":["😀"],"emojis":[3,"❤","letters","so 😀",""]', ["❤", "so 😀"]],
  [`"emojis":["😀","${"x".repeat(600)}"]`, []],
  ['"emojis":["😀"', []],
  ['"emojis":[😀]', []],
  ['"emojis":["👨‍👩‍👧‍👦👨‍👩‍👧‍👦"]', []],
  ["none", []],
])("reads the emoji of a sticker with %s", (metadata, emoji) => {
  expect(stickerEmojiOf(Buffer.concat([picture(1, 1), Buffer.from(metadata)]))).toEqual(emoji);
});
