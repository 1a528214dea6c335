import { Deflate, ZipPassThrough } from "fflate";
import type { FileReading, FileWriting } from "../../platform/fileContracts";

const LOCAL_HEADER = 0x04034b50;
const DATA_DESCRIPTOR = 0x08074b50;
const DIRECTORY_HEADER = 0x02014b50;
const END_RECORD = 0x06054b50;

/** 2.0, from 1993. */
const VERSION = 20;
/** Otherwise some programs read the names in the letters of old Windows versions, and "Grüße" becomes unreadable. */
const MADE_ON_UNIX = 3 << 8;
/** An ordinary file, as Unix marks it. */
const READABLE = 0o100644 << 16;
const STORED = 0;
const DEFLATED = 8;
const COMPRESSION_LEVEL = 6;
/** Names are in UTF-8. */
const UTF8_NAMES = 1 << 11;
/** The sizes follow the data. */
const SIZES_AFTERWARDS = 1 << 3;
/** Of the format, which has larger archives only for newer programs. One is for the text. */
const MOST_FILES = 0xffff - 1;

const PIECE_BYTES = 256 * 1024;

interface Entry {
  name: Uint8Array;
  method: number;
  flags: number;
  checksum: number;
  packedSize: number;
  size: number;
  offset: number;
}

/**
 * Writes a zip archive piece by piece. The library's own writer puts the size of every file behind it, and some
 * programs refuse that for files that are not compressed.
 */
export class ZipWriter {
  private readonly entries: Entry[] = [];
  private readonly time = dosTime(new Date());
  private length = 0;

  /** `giveTurn` is called between the pieces, and may throw to stop the writing. */
  constructor(
    private readonly target: FileWriting,
    private readonly giveTurn: () => Promise<void> | undefined,
  ) {}

  get isFull(): boolean {
    return this.entries.length >= MOST_FILES;
  }

  /** Photos and films are compressed already. The checksum is `checksumOf` the file. */
  async addStored(name: string, file: FileReading, checksum: number) {
    const sizes = { checksum, packedSize: file.size, size: file.size };
    await this.begin({ method: STORED, flags: UTF8_NAMES, ...sizes }, name);
    for await (const piece of piecesOf(file)) {
      await this.append(piece);
      await this.giveTurn();
    }
  }

  async addDeflated(name: string, pieces: Iterable<Uint8Array>) {
    const entry = await this.begin(
      { method: DEFLATED, flags: UTF8_NAMES | SIZES_AFTERWARDS, checksum: 0, packedSize: 0, size: 0 },
      name,
    );
    const sum = new Checksum();
    let packed: Uint8Array[] = [];
    const deflate = new Deflate({ level: COMPRESSION_LEVEL }, (piece) => packed.push(piece));
    const write = async () => {
      for (const piece of packed) {
        entry.packedSize += piece.length;
        await this.append(piece);
      }
      packed = [];
      await this.giveTurn();
    };
    for (const piece of pieces) {
      sum.add(piece);
      entry.size += piece.length;
      deflate.push(piece);
      await write();
    }
    deflate.push(new Uint8Array(), true);
    await write();
    entry.checksum = sum.end();
    await this.append(numbers([DATA_DESCRIPTOR, 4], ...sizesOf(entry)));
  }

  async finish() {
    const start = this.length;
    for (const entry of this.entries) {
      await this.append(
        numbers(
          [DIRECTORY_HEADER, 4],
          [MADE_ON_UNIX | VERSION, 2],
          ...this.factsOf(entry),
          [0, 2], // no remark
          [0, 2], // on the first disk
          [0, 2], // nothing special
          [READABLE, 4],
          [entry.offset, 4],
        ),
      );
      await this.append(entry.name);
    }
    const count = this.entries.length;
    const directory: Field[] = [
      [count, 2], // on this disk
      [count, 2],
      [this.length - start, 4],
      [start, 4],
    ];
    await this.append(numbers([END_RECORD, 4], [0, 2], [0, 2], ...directory, [0, 2]));
  }

  private async begin(facts: Omit<Entry, "name" | "offset">, name: string): Promise<Entry> {
    const entry = { ...facts, name: new TextEncoder().encode(name), offset: this.length };
    this.entries.push(entry);
    await this.append(numbers([LOCAL_HEADER, 4], ...this.factsOf(entry)));
    await this.append(entry.name);
    return entry;
  }

  /** What the header before a file and the directory have in common. */
  private factsOf(entry: Entry): Field[] {
    return [
      [VERSION, 2], // it needs
      [entry.flags, 2],
      [entry.method, 2],
      [this.time, 4],
      ...sizesOf(entry),
      [entry.name.length, 2],
      [0, 2], // nothing else
    ];
  }

  private async append(bytes: Uint8Array) {
    await this.target.append(bytes);
    this.length += bytes.length;
  }
}

/** Reads the whole file. */
export async function checksumOf(file: FileReading, giveTurn: () => Promise<void> | undefined) {
  const sum = new Checksum();
  for await (const piece of piecesOf(file)) {
    sum.add(piece);
    await giveTurn();
  }
  return sum.end();
}

async function* piecesOf(file: FileReading) {
  for (let offset = 0; offset < file.size; offset += PIECE_BYTES) {
    const wanted = Math.min(PIECE_BYTES, file.size - offset);
    const piece = await file.read(offset, wanted);
    if (piece.length < wanted) throw new Error("The file changed while it was read");
    yield piece;
  }
}

/** The library works it out, but only while it makes an entry of an archive. */
class Checksum {
  private readonly entry = Object.assign(new ZipPassThrough(""), { ondata: () => {} });

  add(piece: Uint8Array) {
    this.entry.push(piece);
  }

  end(): number {
    this.entry.push(new Uint8Array(), true);
    return this.entry.crc;
  }
}

type Field = [value: number, bytes: number];

function sizesOf({ checksum, packedSize, size }: Entry): Field[] {
  return [
    [checksum, 4],
    [packedSize, 4],
    [size, 4],
  ];
}

/** Lowest byte first. */
function numbers(...fields: Field[]): Uint8Array {
  return Uint8Array.from(
    fields.flatMap(([value, bytes]) => Array.from({ length: bytes }, (_, place) => value >>> (8 * place))),
  );
}

/** The day in the upper half, the time in the lower one, to two seconds. */
function dosTime(at: Date): number {
  const day = ((at.getFullYear() - 1980) << 9) | ((at.getMonth() + 1) << 5) | at.getDate();
  const time = (at.getHours() << 11) | (at.getMinutes() << 5) | (at.getSeconds() >> 1);
  return ((day << 16) | time) >>> 0;
}
