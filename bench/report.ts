export interface Figure {
  name: string;
  ms: number;
  /** The same work by the bare library, measured in the same run, so that machines compare. */
  floorMs?: number;
  /** The largest ratio of the two that is well. */
  goal?: number;
  /** The longest that is well, whatever the machine. */
  limitMs?: number;
}

export function report({ name, ms, floorMs, goal, limitMs }: Figure) {
  const columns = [name.padEnd(48), `${ms.toFixed(1)} ms`.padStart(12)];
  if (floorMs !== undefined) {
    columns.push(
      `floor ${floorMs.toFixed(1)} ms`.padStart(18),
      `ratio ${(ms / floorMs).toFixed(2)}`.padStart(13),
    );
    if (goal !== undefined) columns.push(`  goal ${goal}${ms / floorMs <= goal ? "" : "  MISSED"}`);
  }
  if (limitMs !== undefined) columns.push(`  limit ${limitMs} ms${ms <= limitMs ? "" : "  MISSED"}`);
  console.log(columns.join(""));
}

/** The quickest of several runs: the others were disturbed, or not yet compiled. */
export function best(work: () => unknown, runs = 15): number {
  return Math.min(
    ...Array.from({ length: runs }, () => {
      const startedAt = performance.now();
      work();
      return performance.now() - startedAt;
    }),
  );
}

interface Work {
  run: () => unknown;
  /** Not timed. */
  after?: () => void;
}

/** The quickest run of each, in turns, so that a busy moment of the machine meets all. */
export function fastest(...works: (Work | (() => unknown))[]): number[] {
  const all = works.map((work): Work => (typeof work === "function" ? { run: work } : work));
  const times = works.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < 15; round++) {
    for (const [index, { run, after }] of all.entries()) {
      const startedAt = performance.now();
      run();
      times[index] = Math.min(times[index]!, performance.now() - startedAt);
      after?.();
    }
  }
  return times;
}
