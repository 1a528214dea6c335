import type { FileReading, Patch } from "../../platform/fileContracts";
import { type Box, boxAt, contentOf } from "./boxes";
import { textAt, zeros } from "./patches";

/** What players show and play. Cameras give their notes ever new names. */
const PLAYED = ["vide", "soun", "auxv", "pict", "hint", "subp", "clcp", "tmcd"];
const WORDS = ["text", "sbtl", "subt"];
/** How drones and dashboards' cameras write it: people who talk of the GPS name no place to the metre. */
const PLACE = /(GPS|latitude).{0,20}\d\.\d{4}|\$G[A-Z](RMC|GGA)/i;
const CHUNKS_READ = 20;

/** Some cameras write down their way beside sight and sound, second by second, a few of them as subtitles. */
export async function isNotes(file: FileReading, track: Box): Promise<boolean> {
  const handler = await contentOf(file, await boxAt(file, track, "mdia", "hdlr"));
  const kind = textAt(handler.bytes, 8);
  if (!WORDS.includes(kind)) return kind !== "" && !PLAYED.includes(kind);
  const chunks = await chunksOf(file, track);
  // From all over the film: some learn only on their way where they are.
  const step = Math.ceil(chunks.length / CHUNKS_READ);
  for (const { start, end } of chunks.filter((_, index) => index % step === 0)) {
    if (await tellsPlace(file, start, end)) return true;
  }
  return false;
}

/** Whether words that stand there do. */
export async function tellsPlace(file: FileReading, start: number, end: number): Promise<boolean> {
  const words = await file.read(start, Math.min(end - start, 1000));
  return PLACE.test(textAt(words, 0, words.length));
}

/** The first ones go last: cut short, the track is still known by them. */
export async function notePatches(file: FileReading, track: Box): Promise<Patch[]> {
  return (await chunksOf(file, track)).reverse().flatMap(({ start, end }) => zeros(start, end));
}

/** Others lay them between the pictures without a track, and a list of their own tells where. */
export async function scatteredNotes(file: FileReading, box: Box): Promise<Patch[]> {
  const list = await contentOf(file, box);
  list.next(8);
  const patches: Patch[] = [];
  while (!list.isOver) {
    const [start, length] = [list.next(4), list.next(4)];
    // The film may have been changed since.
    const isThere = textAt(await file.read(start, 12), 4, 8) === "freeGPS ";
    if (isThere) patches.push(...zeros(start + 8, Math.min(start + length, file.size)));
  }
  return patches;
}

/** Where a track's samples lie, in chunks between the pictures. */
async function chunksOf(file: FileReading, track: Box): Promise<{ start: number; end: number }[]> {
  const tables = await boxAt(file, track, "mdia", "minf", "stbl");
  if (!tables) return [];
  const table = async (kind: string) => contentOf(file, await boxAt(file, tables, kind));

  const sizes = await table("stsz");
  sizes.next(4);
  const oneSize = sizes.next(4);
  sizes.next(4);

  const runs = await table("stsc");
  runs.next(4);
  let runsLeft = runs.next(4);
  let samples = 0;
  let nextRun = runsLeft > 0 ? runs.next(4) : 0;

  const long = await boxAt(file, tables, "co64");
  const places = long ? await contentOf(file, long) : await table("stco");
  places.next(4);
  const count = places.next(4);
  const chunks: { start: number; end: number }[] = [];
  for (let chunk = 1; chunk <= count && !places.isOver; chunk++) {
    if (chunk === nextRun) {
      samples = runs.next(4);
      runs.next(4);
      nextRun = --runsLeft > 0 ? runs.next(4) : 0;
    }
    const start = places.next(long ? 8 : 4);
    let end = start + oneSize * samples;
    if (oneSize === 0) for (let left = samples; left > 0 && !sizes.isOver; left--) end += sizes.next(4);
    chunks.push({ start, end: Math.max(start, Math.min(end, file.size)) });
  }
  return chunks;
}
