import type { FileReading, Patch } from "../../platform/fileContracts";
import { bytesOf, numberAt, replaced, textAt, zeros } from "./patches";
import { plainExif } from "./plainExif";

type Cleaner = (file: FileReading) => Promise<Patch[]>;

/** What makes a picture of these kinds say no more than it shows; null for other files. */
export function pictureCleaner(beginning: Uint8Array): Cleaner | null {
  if (isJpeg(beginning)) return jpegPatches;
  if (textAt(beginning, 0) === "\x89PNG") return pngPatches;
  if (textAt(beginning, 0) === "GIF8") return gifPatches;
  return textAt(beginning, 0) === "RIFF" && textAt(beginning, 8) === "WEBP" ? webpPatches : null;
}

function isJpeg(beginning: Uint8Array) {
  return beginning[0] === 0xff && beginning[1] === START && beginning[2] === 0xff;
}

const [START, END, SCAN, NOTES, COMMENT] = [0xd8, 0xd9, 0xda, 0xe1, 0xfe];
/** Application segments that the picture's colours need. */
const COLOURS = [0xe0, 0xe2, 0xee];

async function jpegPatches(file: FileReading): Promise<Patch[]> {
  const patches: Patch[] = [];
  let at = 0;
  while (at + 4 <= file.size) {
    const head = await file.read(at, 4);
    const marker = head[1];
    if (head[0] !== 0xff || marker === 0)
      at = await nextMarker(file, at); // viewers pass over what stands between
    else if (marker === START) at += 2;
    else if (marker === 0xff)
      at += 1; // some makers fill up with these
    else if (marker === END) {
      at += 2;
      // A second picture may follow, with notes of its own. Some makers hang on a whole film.
      if (!isJpeg(await file.read(at, 3))) return [...patches, ...zeros(at, file.size)];
    } else {
      const [from, end] = [at + 4, at + 2 + numberAt(head, 2, 2)];
      if (marker === COMMENT || (marker >= 0xe0 && marker <= 0xef && !COLOURS.includes(marker))) {
        const said = await file.read(from, end - from);
        const isExif = marker === NOTES && textAt(said, 0) === "Exif";
        patches.push(...replaced(from, said, isExif ? plainExif(said) : new Uint8Array(said.length)));
      }
      at = marker === SCAN ? await nextMarker(file, end) : Math.max(end, at + 2);
    }
  }
  return patches;
}

const PIECE_BYTES = 256 * 1024;

/** The picture itself has no length: it ends where something else begins. */
async function nextMarker(file: FileReading, start: number): Promise<number> {
  for (let at = start; at < file.size - 1; at += PIECE_BYTES - 1) {
    const piece = await file.read(at, PIECE_BYTES);
    let found = piece.indexOf(0xff);
    while (found >= 0 && found < piece.length - 1) {
      const next = piece[found + 1];
      const isPicture = next === 0 || next === 0xff || (next >= 0xd0 && next <= 0xd7);
      if (!isPicture) return at + found;
      found = piece.indexOf(0xff, found + 1);
    }
  }
  return file.size;
}

/** How texts in PNGs begin that came from a photo. Others may be all of a drawing, for the program that made it. */
const OF_CAMERAS = /^(XML:com.adobe.xmp|Raw profile type|exif:)/i;

async function pngPatches(file: FileReading): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 8; at + 12 <= file.size; ) {
    const head = await file.read(at, 8);
    const [length, kind] = [numberAt(head, 0, 4), textAt(head, 4)];
    const end = at + 12 + length;
    if (end > file.size) break;
    if (kind === "IEND") return [...patches, ...zeros(end, file.size)];
    const isText = ["tEXt", "zTXt", "iTXt"].includes(kind);
    if (kind === "eXIf" || (isText && OF_CAMERAS.test(textAt(await file.read(at + 8, 24), 0, 24)))) {
      const chunk = await file.read(at + 4, length + 8);
      const plain = new Uint8Array(chunk.length);
      // A kind that nobody knows is passed over; an empty text is a mistake to some.
      plain.set(bytesOf(kind === "eXIf" ? kind : "goNe"));
      if (kind === "eXIf") plain.set(plainExif(chunk.subarray(4, -4)), 4);
      new DataView(plain.buffer).setUint32(plain.length - 4, crc32(plain.subarray(0, -4)));
      patches.push(...replaced(at + 4, chunk, plain));
    }
    at = end;
  }
  return patches;
}

function crc32(bytes: Uint8Array): number {
  let crc = -1;
  for (const byte of bytes) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
  }
  return ~crc >>> 0;
}

/** In GIFs, programs for photos note everything in one text. */
const GIF_NOTES = "XMP DataXMP";

async function gifPatches(file: FileReading): Promise<Patch[]> {
  for (let at = 0; at < file.size; at += PIECE_BYTES - GIF_NOTES.length) {
    const piece = await file.read(at, PIECE_BYTES);
    let found = piece.indexOf(GIF_NOTES.charCodeAt(0));
    while (found >= 0 && textAt(piece, found, GIF_NOTES.length) !== GIF_NOTES) {
      found = piece.indexOf(GIF_NOTES.charCodeAt(0), found + 1);
    }
    if (found < 0) continue;
    return blockPatches(file, at + found + GIF_NOTES.length);
  }
  return [];
}

/** Viewers get to the end of it from length to length, even where it was written in one go: so these stay. */
async function blockPatches(file: FileReading, start: number): Promise<Patch[]> {
  const patches: Patch[] = [];
  const notes = await file.read(start, file.size - start);
  for (let at = 0; notes[at] > 0; at += 1 + notes[at]) {
    const said = notes.subarray(at + 1, at + 1 + notes[at]);
    patches.push(...replaced(start + at + 1, said, new Uint8Array(said.length)));
  }
  return patches;
}

async function webpPatches(file: FileReading): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 12; at + 8 <= file.size; ) {
    const head = await file.read(at, 8);
    const [kind, length] = [textAt(head, 0), numberAt(head.slice(4).reverse(), 0, 4)];
    if (kind === "EXIF" || kind === "XMP ") {
      const said = await file.read(at + 8, length);
      patches.push(
        ...replaced(at + 8, said, kind === "EXIF" ? plainExif(said) : new Uint8Array(said.length).fill(32)),
      );
    }
    at += 8 + length + (length % 2);
  }
  return patches;
}
