import type { FileReading, Patch } from "../../platform/fileContracts";
import { numberAt, zeros } from "./patches";

const [HEADER, SEGMENT, TAGS, ROOM] = [0x1a45dfa3, 0x18538067, 0x1254c367, 0xec];

interface Element {
  id: number;
  from: number;
  end: number;
}

export function isWebm(beginning: Uint8Array): boolean {
  return numberAt(beginning, 0, 4) === HEADER;
}

/** Converters carry over what a phone wrote about the place. Such lists become empty room. */
export async function webmPatches(file: FileReading): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 0; at < file.size; ) {
    const element = await elementAt(file, at);
    // Only what was recorded in a browser has parts of unknown length, and that says nothing of places.
    if (!element) break;
    const { id, from, end } = element;
    if (id === TAGS && end - at >= ROOM_BYTES) patches.push(...zeros(from, end), emptyRoom(at, end));
    at = id === SEGMENT ? from : end;
  }
  return patches;
}

const ROOM_BYTES = 9;

function emptyRoom(start: number, end: number): Patch {
  const bytes = new Uint8Array(ROOM_BYTES);
  bytes.set([ROOM, 1]); // the length follows in seven bytes
  new DataView(bytes.buffer).setUint32(5, end - start - ROOM_BYTES);
  return { offset: start, bytes };
}

async function elementAt(file: FileReading, at: number): Promise<Element | null> {
  const head = await file.read(at, 12);
  const idBytes = Math.clz32(head[0]) - 23;
  const sizeBytes = Math.clz32(head[idBytes] ?? 0) - 23;
  if (idBytes > 4 || sizeBytes > 8) return null;
  // The first bit that is set only tells how many bytes there are.
  const first = head[idBytes] - (0x80 >> (sizeBytes - 1));
  const size = first * 256 ** (sizeBytes - 1) + numberAt(head, idBytes + 1, sizeBytes - 1);
  const isUnknown = size === 2 ** (7 * sizeBytes) - 1;
  const id = numberAt(head, 0, idBytes);
  const from = at + idBytes + sizeBytes;
  if (isUnknown && id !== SEGMENT) return null;
  // One that was cut short says all the same where it was.
  return { id, from, end: isUnknown ? file.size : Math.min(from + size, file.size) };
}
