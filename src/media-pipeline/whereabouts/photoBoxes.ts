/*
 * Finds the notes in a photo built of boxes and returns patches that blank them, each as long as
 * what it covers. One list gives the numbers of the parts that are notes, the other the stretches
 * of bytes of each part, and the number joins the two. Both are read front to back, so even unused
 * fields must be read, or all after them would be misread.
 */
import type { FileReading, Patch } from "../../platform/fileContracts";
import { type Box, boxAt, boxesIn, contentOf, type Numbers } from "./boxes";
import { numberAt, replaced, textAt } from "./patches";
import { plainExif } from "./plainExif";

/** In films a box of the same name only tells about them. */
export async function isPhoto(file: FileReading, meta: Box): Promise<boolean> {
  // Four bytes of version and flags stand before the inner boxes.
  const handler = await contentOf(file, await boxAt(file, { ...meta, from: meta.from + 4 }, "hdlr"));
  return textAt(handler.bytes, 8) === "pict";
}

/** What a photo's camera noted lies among its pictures, and two lists tell what is where. */
export async function photoPatches(file: FileReading, meta: Box): Promise<Patch[]> {
  const boxes = await boxesIn(file, meta.from + 4, meta.end);
  const list = (kind: string) =>
    contentOf(
      file,
      boxes.find((box) => box.kind === kind),
    );
  const notes = notesIn(await list("iinf"));
  const ownRoom = boxes.find(({ kind }) => kind === "idat")?.from ?? 0;
  const patches: Patch[] = [];
  for (const { id, offset, length, isInside } of extentsIn(await list("iloc"))) {
    const kind = notes.get(id);
    if (!kind || length > file.size) continue;
    const start = isInside ? ownRoom + offset : offset;
    const said = await file.read(start, length);
    const plain = new Uint8Array(said.length);
    if (kind === "Exif") {
      // The first four bytes count what precedes the Exif data proper: with 6 there, 10 bytes stay
      // and plainExif gets the rest. A count that is too large stops at the part's end.
      const skipped = Math.min(4 + numberAt(said, 0, 4), said.length);
      plain.set(said.subarray(0, skipped));
      plain.set(plainExif(said.subarray(skipped)), skipped);
    }
    patches.push(...replaced(start, said, plain));
  }
  return patches;
}

/** The kinds of those parts that are no pictures, by their number. */
function notesIn(list: Numbers): Map<number, string> {
  const notes = new Map<number, string>();
  const count = list.next(4) >>> 24 === 0 ? list.next(2) : list.next(4);
  for (let index = 0; index < count && !list.isOver; index++) {
    const start = list.at;
    const size = list.next(4);
    list.next(4);
    const version = list.next(4) >>> 24;
    const id = list.next(version === 2 ? 2 : 4);
    list.next(2);
    const kind = textAt(list.bytes, list.at);
    if (version >= 2 && ["Exif", "mime"].includes(kind)) notes.set(id, kind);
    // Entries may hold more than was read here, so their own size leads to the next. At least 8
    // keeps a size of 0 from holding the loop in place.
    list.at = start + Math.max(size, 8);
  }
  return notes;
}

interface Extent {
  id: number;
  offset: number;
  length: number;
  /** Counted from the list's own room, not from the beginning of the file. */
  isInside: boolean;
}

function extentsIn(list: Numbers): Extent[] {
  const extents: Extent[] = [];
  const version = list.next(4) >>> 24;
  const [sizes, moreSizes] = [list.next(1), list.next(1)];
  // Two sizes share a byte: 0x48 means offsets of 4 bytes and lengths of 8.
  const [offsetSize, lengthSize, baseSize] = [sizes >> 4, sizes & 15, moreSizes >> 4];
  const indexSize = version > 0 ? moreSizes & 15 : 0;
  const items = list.next(version < 2 ? 2 : 4);
  for (let item = 0; item < items && !list.isOver; item++) {
    const id = list.next(version < 2 ? 2 : 4);
    // Version 0 lacks these two bytes, and the check before them keeps them from being read.
    const isInside = version > 0 && (list.next(2) & 15) === 1;
    list.next(2);
    const base = list.next(baseSize);
    const count = list.next(2);
    for (let index = 0; index < count && !list.isOver; index++) {
      list.next(indexSize);
      const offset = base + list.next(offsetSize);
      extents.push({ id, offset, length: list.next(lengthSize), isInside });
    }
  }
  return extents;
}
