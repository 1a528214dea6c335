import type { Change } from "./Change";
import type { RunningCalls } from "./calls/RunningCalls";
import type { Store } from "./store";

/** Something that time brings about, without anybody asking. */
export type DueWork = {
  /** When there is something to do next; null when nothing waits. */
  nextAt: (store: Store, calls: RunningCalls) => number | null;
  /** Does everything that is due at the change's time, so that `nextAt` lies ahead afterwards. */
  run: (change: Change) => void;
};
