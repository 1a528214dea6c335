import { Inflate } from "fflate";
import { concat } from "../crypto/primitives";
import { utf8Decode } from "../foundation/utf8";
import type { FileReading } from "../platform/fileContracts";
import { takingTurns } from "./turns";

/** A file in a zip archive, as the archive's directory describes it. Any of it may be a lie. */
interface ZipEntry {
  name: string;
  method: number;
  compressedSize: number;
  /** Unpacked, in bytes. */
  size: number;
  localOffset: number;
}

export type ZipSource = Pick<FileReading, "size" | "read">;

const END_RECORD = { signature: 0x06054b50, bytes: 22 };
const DIRECTORY_HEADER = { signature: 0x02014b50, bytes: 46 };
const LOCAL_HEADER = { signature: 0x04034b50, bytes: 30 };
const LONGEST_COMMENT = 0xffff;

const STORED = 0;
const DEFLATED = 8;

/** Each reading takes a long way on some platforms. */
const READ_AHEAD = 64 * 1024;
/** A byte can unpack to a thousand: more at once would hold the screen up. */
const INFLATE_AT_ONCE = 256;
/** So many bytes tell what an entry holds. */
const BEGINNING = 16;

/** For an archive whose files are read one after the other: small ones then come together. */
export function readingAhead(source: ZipSource): ZipSource {
  let held: { start: number; bytes: Uint8Array } = { start: 0, bytes: new Uint8Array() };
  return {
    size: source.size,
    async read(offset, length) {
      if (offset < held.start || offset + length > held.start + held.bytes.length) {
        held = { start: offset, bytes: await source.read(offset, Math.max(length, READ_AHEAD)) };
      }
      return held.bytes.subarray(offset - held.start, offset - held.start + length);
    },
  };
}

/** The archive's files, without its folders, in the order of its directory. */
export async function zipEntries(source: ZipSource): Promise<ZipEntry[]> {
  const { count, offset, end } = await directoryOf(source);
  const giveTurn = takingTurns();
  const entries: ZipEntry[] = [];
  let position = offset;
  for (let index = 0; index < count; index++) {
    const header = await headerAt(source, position, DIRECTORY_HEADER);
    const nameStart = position + DIRECTORY_HEADER.bytes;
    const nameLength = header.getUint16(28, true);
    position = nameStart + nameLength + header.getUint16(30, true) + header.getUint16(32, true);
    if (position > end) throw damaged();
    const name = nameFrom(await source.read(nameStart, nameLength));
    if (!name.endsWith("/")) {
      entries.push({
        name,
        method: header.getUint16(10, true),
        compressedSize: header.getUint32(20, true),
        size: header.getUint32(24, true),
        localOffset: header.getUint32(42, true),
      });
    }
    await giveTurn();
  }
  return entries;
}

/**
 * The entry unpacked. Never more than its `size`, which the caller has to judge first. Null as soon as its first bytes
 * are not what the caller wants: an archive can hold thousands of such entries.
 */
export async function zipEntryBytes(
  source: ZipSource,
  { method, compressedSize, size, localOffset }: ZipEntry,
  isWanted: (beginning: Uint8Array) => boolean = () => true,
): Promise<Uint8Array | null> {
  const header = await headerAt(source, localOffset, LOCAL_HEADER);
  // The lengths in the directory may differ from these.
  const start = localOffset + LOCAL_HEADER.bytes + header.getUint16(26, true) + header.getUint16(28, true);
  if (method !== STORED && method !== DEFLATED) {
    throw new Error("This zip file uses a compression that cannot be read");
  }
  // Packing makes no file much larger, and what unpacks to nothing could go on without end.
  if (start + compressedSize > source.size || compressedSize > 2 * size + 1024) throw damaged();

  const unpacked = new Unpacked(size);
  const inflate = method === DEFLATED ? new Inflate((piece) => unpacked.add(piece)) : null;
  const giveTurn = takingTurns();
  let isKnown = false;
  for (let done = 0; done < compressedSize; ) {
    const length = Math.min(compressedSize - done, isKnown ? READ_AHEAD : INFLATE_AT_ONCE);
    const piece = await source.read(start + done, length);
    if (piece.length < length) throw damaged();
    done += length;
    if (!inflate) unpacked.add(piece);
    for (let from = 0; inflate && from < length; from += INFLATE_AT_ONCE) {
      const to = Math.min(from + INFLATE_AT_ONCE, length);
      inflate.push(piece.subarray(from, to), done === compressedSize && to === length);
      await giveTurn();
    }
    if (!isKnown && unpacked.length >= BEGINNING) {
      if (!isWanted(unpacked.bytes())) return null;
      isKnown = true;
    }
  }
  if (unpacked.length !== size) throw damaged();
  return unpacked.bytes();
}

class Unpacked {
  length = 0;
  private readonly pieces: Uint8Array[] = [];

  constructor(private readonly maxLength: number) {}

  add(piece: Uint8Array) {
    this.length += piece.length;
    if (this.length > this.maxLength) throw damaged();
    this.pieces.push(piece);
  }

  bytes() {
    return concat(...this.pieces);
  }
}

async function directoryOf(source: ZipSource) {
  const length = Math.min(source.size, END_RECORD.bytes + LONGEST_COMMENT);
  const tail = viewOf(await source.read(source.size - length, length));
  let start = tail.byteLength - END_RECORD.bytes;
  while (start >= 0 && tail.getUint32(start, true) !== END_RECORD.signature) start--;
  if (start < 0) throw new Error("This is not a zip file");
  const count = tail.getUint16(start + 10, true);
  const offset = tail.getUint32(start + 16, true);
  if (count === 0xffff || offset === 0xffffffff) throw new Error("This export is too large to read");
  return { count, offset, end: Math.min(offset + tail.getUint32(start + 12, true), source.size) };
}

/** Old programs write names in other codes, of which only the plain letters are sure. */
function nameFrom(bytes: Uint8Array): string {
  try {
    return utf8Decode(bytes);
  } catch {
    return String.fromCharCode(...bytes);
  }
}

async function headerAt(
  source: Pick<ZipSource, "read">,
  offset: number,
  { signature, bytes }: typeof LOCAL_HEADER,
): Promise<DataView> {
  const header = viewOf(await source.read(offset, bytes));
  if (header.byteLength < bytes || header.getUint32(0, true) !== signature) throw damaged();
  return header;
}

function viewOf({ buffer, byteOffset, byteLength }: Uint8Array) {
  return new DataView(buffer, byteOffset, byteLength);
}

function damaged() {
  return new Error("This zip file is damaged");
}
