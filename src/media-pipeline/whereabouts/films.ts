import type { FileReading, Patch } from "../../platform/fileContracts";
import { type Box, boxesIn, emptied } from "./boxes";
import { isNotes, notePatches, scatteredNotes } from "./noteTracks";
import { textAt, wiped } from "./patches";
import { isPhoto, photoPatches } from "./photoBoxes";

/** Means nothing to players, so some dashboards' cameras write their way into it. */
const ROOM = ["free", "skip", "wide"];
/** What is needed to play them. Anything else may say where, when and by whom something was filmed. */
const NEEDED: Record<string, readonly string[]> = {
  file: [...ROOM, "ftyp", "styp", "pdin", "moov", "moof", "mdat", "mfra", "sidx", "ssix", "prft", "emsg"],
  moov: [...ROOM, "mvhd", "iods", "trak", "mvex", "pssh", "cmov", "rmra"],
  trak: [...ROOM, "tkhd", "tref", "trgr", "edts", "tapt", "clip", "matt", "load", "imap", "mdia", "uuid"],
  moof: [...ROOM, "mfhd", "traf", "pssh"],
};

/** Songs keep their titles in such boxes, and some cameras' raw photos consist of them. They lose the place alone. */
const OTHERS = ["M4A ", "M4B ", "M4P ", "crx "];
const PLACES = ["\xa9xyz", "loci", "CMT4"];
/** What can lead to one, and how much stands in it before its boxes. */
const ON_THE_WAY: Record<string, number> = { moov: 0, udta: 0, meta: 4, ilst: 0, uuid: 16 };

export function isBoxed(beginning: Uint8Array): boolean {
  // A letter may begin with "The moov", but with no sign below 9. The length of what can be sent always does.
  return beginning[0] < 9 && ["ftyp", "moov", "mdat", ...ROOM].includes(textAt(beginning, 4));
}

export async function boxPatches(file: FileReading): Promise<Patch[]> {
  const isOther = OTHERS.includes(textAt(await file.read(8, 4), 0));
  return (isOther ? placesIn : patchesIn)(file, "file", await boxesIn(file, 0, file.size));
}

async function placesIn(file: FileReading, kind: string, boxes: readonly Box[]): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (const box of boxes) {
    // Right in there are a phone's words, in a form of their own.
    if (PLACES.includes(box.kind) || (kind === "moov" && box.kind === "meta")) patches.push(...emptied(box));
    else if (Object.hasOwn(ON_THE_WAY, box.kind)) {
      const inside = await boxesIn(file, box.from + ON_THE_WAY[box.kind], box.end);
      patches.push(...(await placesIn(file, box.kind, inside)));
    }
  }
  return patches;
}

async function patchesIn(file: FileReading, kind: string, boxes: readonly Box[]): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (const box of boxes) {
    if (kind === "file" && box.kind === "meta" && (await isPhoto(file, box))) {
      patches.push(...(await photoPatches(file, box)));
    } else if (ROOM.includes(box.kind)) {
      patches.push(...(await wiped(file, box.from, box.end)));
    } else if (box.kind === "gps ") {
      patches.push(...(await scatteredNotes(file, box)), ...emptied(box));
    } else if (!NEEDED[kind].includes(box.kind)) {
      patches.push(...emptied(box));
    } else if (box.kind === "trak" && (await isNotes(file, box))) {
      patches.push(...(await notePatches(file, box)), ...emptied(box));
    } else if (Object.hasOwn(NEEDED, box.kind)) {
      patches.push(...(await patchesIn(file, box.kind, await boxesIn(file, box.from, box.end))));
    }
  }
  return patches;
}
