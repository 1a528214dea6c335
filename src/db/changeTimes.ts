type Slot = { at: number | null };

let current: Slot | null = null;

/** Runs a query and tells when its answer will change by the clock alone, if ever. */
export function withChangeTime<Value>(run: () => Value): { value: Value; changesAt: number | null } {
  const outer = current;
  const slot: Slot = { at: null };
  current = slot;
  try {
    return { value: run(), changesAt: slot.at };
  } finally {
    current = outer;
  }
}

/** A query calls this with the time at which its answer will change: a mute ends, a photo runs out. */
export function changesAt(time: number | null | undefined) {
  if (!current || time == null) return;
  if (current.at === null || time < current.at) current.at = time;
}
