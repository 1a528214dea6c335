interface MarkedRun {
  text: string;
  match: boolean;
}

/** Cuts up an excerpt in which each match stands between U+0001 and U+0002. */
export function splitMarked(text: string): MarkedRun[] {
  const [before, ...pieces] = text.split("\u0001");
  const runs: MarkedRun[] = before === "" ? [] : [{ text: before, match: false }];
  for (const piece of pieces) {
    const end = piece.indexOf("\u0002");
    if (end < 0) {
      runs.push({ text: piece, match: false });
      continue;
    }
    runs.push({ text: piece.slice(0, end), match: true });
    if (end + 1 < piece.length) runs.push({ text: piece.slice(end + 1), match: false });
  }
  return runs;
}
