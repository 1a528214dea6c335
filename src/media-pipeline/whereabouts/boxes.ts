import type { FileReading, Patch } from "../../platform/fileContracts";
import { bytesOf, numberAt, textAt, zeros } from "./patches";

/** Films, and photos of the kind that many phones take, are rows of boxes that lie in each other. */
export interface Box {
  kind: string;
  start: number;
  /** Of what lies in it. */
  from: number;
  end: number;
}

export async function boxesIn(file: FileReading, start: number, end: number): Promise<Box[]> {
  const boxes: Box[] = [];
  for (let at = start; at + 8 <= end; ) {
    const head = await file.read(at, 16);
    const short = numberAt(head, 0, 4);
    const from = at + (short === 1 ? 16 : 8);
    const size = short === 1 ? numberAt(head, 8, 8) : short || end - at;
    // Some makers hang on what is no box at all.
    const isWhole = at + size >= from && at + size <= end;
    boxes.push({ kind: textAt(head, 4), start: at, from, end: isWhole ? at + size : end });
    at = boxes[boxes.length - 1].end;
  }
  return boxes;
}

/** The first of a kind, at the end of a way through boxes. */
export async function boxAt(file: FileReading, from: Box, ...way: string[]): Promise<Box | null> {
  let box: Box | undefined = from;
  for (const kind of way) {
    box = (await boxesIn(file, box.from, box.end)).find((one) => one.kind === kind);
    if (!box) return null;
  }
  return box;
}

export async function contentOf(file: FileReading, box: Box | null | undefined): Promise<Numbers> {
  return new Numbers(box ? await file.read(box.from, box.end - box.from) : new Uint8Array());
}

/** Empty room, so that nothing moves. Its name comes last: cut short, this is done again. */
export function emptied({ start, from, end }: Box): Patch[] {
  return [...zeros(from, end), { offset: start + 4, bytes: bytesOf("free") }];
}

/** One after the other. */
export class Numbers {
  at = 0;
  constructor(readonly bytes: Uint8Array) {}

  get isOver(): boolean {
    return this.at >= this.bytes.length;
  }

  next(length: number): number {
    this.at += length;
    return numberAt(this.bytes, this.at - length, length);
  }
}
