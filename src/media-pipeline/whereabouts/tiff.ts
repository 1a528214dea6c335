import type { FileReading, Patch } from "../../platform/fileContracts";
import { numberAt, textAt, zeros } from "./patches";

const [WORDS, PLACE, HIGHEST_OF_PLACE] = [700, 0x8825, 31];
/** How long one value is, by its type. */
const VALUE_BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];
const ENTRY_BYTES = 12;

interface Entry {
  tag: number;
  /** Where its values lie, or another list. */
  at: number;
  length: number;
}

/** Most cameras' raw photos, and scans. */
export function isTiff(beginning: Uint8Array): boolean {
  return ["II*\0", "MM\0*"].includes(textAt(beginning, 0));
}

/** They need nearly all that they note to be shown, so only the place goes. */
export async function tiffPatches(file: FileReading): Promise<Patch[]> {
  const isLittle = textAt(await file.read(0, 2), 0, 2) === "II";
  const numberIn = (bytes: Uint8Array, offset: number, length: number) => {
    const part = bytes.slice(offset, offset + length);
    return numberAt(isLittle ? part.reverse() : part, 0, length);
  };
  const entriesAt = async (list: number): Promise<Entry[]> => {
    const count = numberIn(await file.read(list, 2), 0, 2);
    const bytes = await file.read(list + 2, count * ENTRY_BYTES);
    return Array.from({ length: Math.floor(bytes.length / ENTRY_BYTES) }, (_, index) => {
      const entry = index * ENTRY_BYTES;
      const valueBytes = VALUE_BYTES[numberIn(bytes, entry + 2, 2)] ?? 0;
      const length = Math.min(valueBytes * numberIn(bytes, entry + 4, 4), file.size);
      // Short ones stand in the entry itself.
      const at = length > 4 ? numberIn(bytes, entry + 8, 4) : list + 2 + entry + 8;
      return { tag: numberIn(bytes, entry, 2), at, length };
    });
  };

  const patches: Patch[] = [];
  const empty = ({ at, length }: Entry) => patches.push(...zeros(at, Math.min(at + length, file.size)));
  for (const entry of await entriesAt(numberIn(await file.read(4, 4), 0, 4))) {
    if (entry.tag === PLACE) {
      const list = numberIn(await file.read(entry.at, 4), 0, 4);
      for (const note of await entriesAt(list)) if (note.tag <= HIGHEST_OF_PLACE) empty(note);
    } else if (entry.tag === WORDS) {
      const words = new TextDecoder().decode(await file.read(entry.at, entry.length));
      if (words.includes("GPS")) empty(entry);
    }
  }
  return patches;
}
