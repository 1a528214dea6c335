import { bytesOf, numberAt, textAt } from "./patches";

const INTRODUCTION = "Exif\0\0";
const ORIENTATION = 0x0112;
const ENTRY_BYTES = 12;

/**
 * As long as it was, so that nothing behind it moves, but of all that a camera notes only which side is up stays: left
 * out, many photos would lie on their side.
 */
export function plainExif(exif: Uint8Array): Uint8Array {
  const plain = new Uint8Array(exif.length);
  const start = textAt(exif, 0, INTRODUCTION.length) === INTRODUCTION ? INTRODUCTION.length : 0;
  const notes = exif.subarray(start);
  const isLittle = textAt(notes, 0, 2) === "II";
  const header = isLittle ? "II*\0\x08\0\0\0\x01\0" : "MM\0*\0\0\0\x08\0\x01";
  // Then the one entry, and that no more follow.
  const length = header.length + ENTRY_BYTES + 4;
  if (notes.length < length) return plain;
  const side = orientationOf(notes, isLittle);
  const entry = isLittle ? `\x12\x01\x03\0\x01\0\0\0${side}\0\0\0` : `\x01\x12\0\x03\0\0\0\x01\0${side}\0\0`;
  plain.set(exif.subarray(0, start));
  plain.set(bytesOf(header + entry), start);
  return plain;
}

/** One letter, whose code is a number from 1 to 8. */
function orientationOf(notes: Uint8Array, isLittle: boolean): string {
  const read = (offset: number, length: number) => {
    const bytes = notes.slice(offset, offset + length);
    return numberAt(isLittle ? bytes.reverse() : bytes, 0, length);
  };
  const list = read(4, 4);
  const count = read(list, 2);
  for (let index = 0; index < count; index++) {
    const entry = list + 2 + index * ENTRY_BYTES;
    if (entry + ENTRY_BYTES > notes.length) break;
    const side = read(entry + 8, 2);
    if (read(entry, 2) === ORIENTATION && side >= 1 && side <= 8) return String.fromCharCode(side);
  }
  return "\x01";
}
