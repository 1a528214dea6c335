import type { FileReading, Patch } from "../../platform/fileContracts";
import { tellsPlace } from "./noteTracks";
import { bytesOf, numberAt, replaced, textAt, wiped } from "./patches";

const LISTS = ["AVI ", "AVIX", "hdrl", "strl", "odml", "movi", "rec "];
/** What is needed to play them. */
const NEEDED = /^(avih|strh|strf|indx|vprp|dmlh|idx1|ix\d\d|\d\d..)$/;
const WORDS = /^\d\dtx$/;
const NAME = /^[a-z_][\w ]{3}$/i;

export function isAvi(beginning: Uint8Array): boolean {
  return textAt(beginning, 0) === "RIFF" && textAt(beginning, 8) === "AVI ";
}

export async function aviPatches(file: FileReading, start = 0, end = file.size): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = start; at + 8 <= end; ) {
    const head = await file.read(at, 12);
    const kind = textAt(head, 0);
    const length = numberAt(head.slice(4, 8).reverse(), 0, 4);
    const isList = kind === "RIFF" || kind === "LIST";
    const isOnTheWay = isList && LISTS.includes(textAt(head, 8));
    // A camera that loses its power leaves a 0 there.
    const next = isOnTheWay && length === 0 ? end : at + 8 + length + (length % 2);
    const isKnown = isList || NEEDED.test(kind);
    // Players find their way through wrong lengths. Wiped on a guess, nothing would be left to play.
    if (!isKnown && (!NAME.test(kind) || next > end + 1)) break;
    const to = Math.min(next, end);
    if (isOnTheWay) {
      patches.push(...(await aviPatches(file, at + 12, to)));
    } else if (!NEEDED.test(kind) || (WORDS.test(kind) && (await tellsPlace(file, at + 8, to)))) {
      patches.push(...(await wiped(file, at + 8, to)), ...replaced(at, head.slice(0, 4), bytesOf("JUNK")));
    }
    at = to;
  }
  return patches;
}
