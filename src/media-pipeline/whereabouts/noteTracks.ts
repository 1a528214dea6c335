import type { FileReading, Patch } from "../../platform/fileContracts";
import { type Box, boxAt, contentOf } from "./boxes";
import { textAt, zeros } from "./patches";

/** Some cameras write down their way beside sight and sound, second by second. */
export async function isNotes(file: FileReading, track: Box): Promise<boolean> {
  const handler = await contentOf(file, await boxAt(file, track, "mdia", "hdlr"));
  return textAt(handler.bytes, 8) === "meta";
}

/** They lie in chunks between the pictures. */
export async function notePatches(file: FileReading, track: Box): Promise<Patch[]> {
  const tables = await boxAt(file, track, "mdia", "minf", "stbl");
  if (!tables) return [];
  const table = async (kind: string) => contentOf(file, await boxAt(file, tables, kind));

  const sizes = await table("stsz");
  sizes.next(4);
  const oneSize = sizes.next(4);
  sizes.next(4);
  const nextSize = () => oneSize || sizes.next(4);

  const runs = await table("stsc");
  runs.next(4);
  let runsLeft = runs.next(4);
  let samples = 0;
  let nextRun = runsLeft > 0 ? runs.next(4) : 0;

  const long = await boxAt(file, tables, "co64");
  const chunks = long ? await contentOf(file, long) : await table("stco");
  chunks.next(4);
  const count = chunks.next(4);
  const patches: Patch[] = [];
  for (let chunk = 1; chunk <= count && !chunks.isOver; chunk++) {
    if (chunk === nextRun) {
      samples = runs.next(4);
      runs.next(4);
      nextRun = --runsLeft > 0 ? runs.next(4) : 0;
    }
    const start = chunks.next(long ? 8 : 4);
    let end = start;
    for (let sample = 0; sample < samples && end < file.size; sample++) end += nextSize();
    patches.push(...zeros(start, Math.min(end, file.size)));
  }
  return patches;
}
