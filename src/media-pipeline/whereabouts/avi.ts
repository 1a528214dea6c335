import type { FileReading, Patch } from "../../platform/fileContracts";
import { tellsPlace } from "./noteTracks";
import { bytesOf, numberAt, replaced, textAt, wiped } from "./patches";

const LISTS = ["AVI ", "AVIX", "hdrl", "strl", "odml", "movi", "rec "];
/** What is needed to play them. */
const NEEDED = /^(avih|strh|strf|indx|vprp|dmlh|idx1|ix\d\d|\d\d..)$/;
const WORDS = /^\d\dtx$/;

export function isAvi(beginning: Uint8Array): boolean {
  return textAt(beginning, 0) === "RIFF" && textAt(beginning, 8) === "AVI ";
}

export async function aviPatches(file: FileReading, start = 0, end = file.size): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = start; at + 8 <= end; ) {
    const head = await file.read(at, 12);
    const kind = textAt(head, 0);
    const length = numberAt(head.slice(4, 8).reverse(), 0, 4);
    const next = Math.min(at + 8 + length + (length % 2), end);
    const isList = kind === "RIFF" || kind === "LIST";
    if (isList && LISTS.includes(textAt(head, 8))) {
      patches.push(...(await aviPatches(file, at + 12, next)));
    } else if (isList || !NEEDED.test(kind) || (WORDS.test(kind) && (await tellsPlace(file, at + 8, next)))) {
      patches.push(...(await wiped(file, at + 8, next)), ...replaced(at, head.slice(0, 4), bytesOf("JUNK")));
    }
    at = next;
  }
  return patches;
}
