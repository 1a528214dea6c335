import type { FileReading, Patch } from "../../platform/fileContracts";

const ZEROS = new Uint8Array(64 * 1024);

/** Fills a part of a file with zeros, in pieces: it may be as long as a film. */
export function zeros(start: number, end: number): Patch[] {
  const patches: Patch[] = [];
  for (let offset = start; offset < end; offset += ZEROS.length) {
    patches.push({ offset, bytes: ZEROS.subarray(0, Math.min(ZEROS.length, end - offset)) });
  }
  return patches;
}

/** Nothing where it stands like this already. */
export function replaced(offset: number, before: Uint8Array, after: Uint8Array): Patch[] {
  return before.every((byte, index) => byte === after[index]) ? [] : [{ offset, bytes: after }];
}

/** Like `zeros`, but only where something stands. */
export async function wiped(file: FileReading, start: number, end: number): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (const { offset, bytes } of zeros(start, end)) {
    patches.push(...replaced(offset, await file.read(offset, bytes.length), bytes));
  }
  return patches;
}

/** The most significant byte first. What lies beyond the end reads as 0. */
export function numberAt(bytes: Uint8Array, offset: number, length: number): number {
  let value = 0;
  for (let index = 0; index < length; index++) value = value * 256 + (bytes[offset + index] ?? 0);
  return value;
}

export function textAt(bytes: Uint8Array, offset: number, length = 4): string {
  return String.fromCharCode(...bytes.subarray(offset, offset + length));
}

export function bytesOf(text: string): Uint8Array {
  return Uint8Array.from(text, (letter) => letter.charCodeAt(0));
}
