import { useContext, useLayoutEffect, useReducer, useState } from "react";
import { onTableChange } from "../platform/database";
import { withChangeTime } from "./changeTimes";
import { type AppDatabase, db } from "./connection";
import { keepEqual } from "./keepEqual";
import { ScreenShown } from "./screenShown";
import type { TableName } from "./tableNames";

type Query<Value> = (db: AppDatabase) => Value;

/** One frame: a transaction that touches hundreds of rows then costs one run. */
const RERUN_DELAY_MS = 16;
/**
 * While changes keep coming, as after a long time away, a query rests ten times as long as it took: the more it has
 * to read, the less often it runs, and what brings the changes keeps the processor.
 */
const REST_FACTOR = 10;
/** No answer is older. It is also how much rest a query may owe, so that a few changes in a row show at once. */
const LONGEST_REST_MS = 1000;
/** Timers take no longer delay. */
const LONGEST_DELAY_MS = 2 ** 31 - 1;

let changeCount = 0;
/** The count at the last change of each table. */
const lastChanges = new Map<string, number>();
const listeners = new Set<(table: string) => void>();

onTableChange((table) => {
  lastChanges.set(table, ++changeCount);
  for (const listener of listeners) listener(table);
});

/**
 * What a query answers, kept current. It runs while rendering, so it must be quick and change nothing; it runs again
 * when an input changes, when one of the named tables does (any table without names), and at times that it reports
 * through `changesAt`. Equal answers, and equal rows of a list, stay the same objects.
 */
export function useDbQuery<Value>(
  query: Query<Value>,
  inputs: readonly unknown[],
  tables?: readonly TableName[],
) {
  const [, repaint] = useReducer((count: number) => count + 1, 0);
  const [live] = useState(() => new LiveQuery<Value>(repaint));
  live.query = query;
  live.tables = tables;
  const value = live.read(inputs);

  // Mounting catches up on missed changes, so it happens anew when the screen shows again or tables are named again.
  const isShown = useContext(ScreenShown);
  const isWatching = tables?.length !== 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: isWatching is a reason to mount anew
  useLayoutEffect(() => (isShown ? live.mount() : undefined), [live, isShown, isWatching]);
  useLayoutEffect(() => live.armClock());
  return value;
}

type Answer<Value> = {
  value: Value;
  changesAt: number | null;
  /** The change counter just before the run. */
  seen: number;
};

export class LiveQuery<Value> {
  query!: Query<Value>;
  tables?: readonly TableName[];

  private inputs: readonly unknown[] | null = null;
  private answer: Answer<Value> | null = null;
  private isMounted = false;
  private frame: ReturnType<typeof setTimeout> | null = null;
  private clock: ReturnType<typeof setTimeout> | null = null;
  private clockAt: number | null = null;
  /** When it has rested from all its runs, by `performance.now()`. */
  private restedAt = 0;

  constructor(private readonly repaint: () => void) {}

  read(inputs: readonly unknown[]): Value {
    if (this.answer && this.inputs && isSameList(inputs, this.inputs)) return this.answer.value;
    this.inputs = null; // should the query fail, the answer belongs to no inputs
    const { value } = this.run();
    this.inputs = inputs;
    return value;
  }

  mount() {
    const listener = (table: string) => this.changed(table);
    this.isMounted = true;
    listeners.add(listener);
    if (this.hasMissedChanges()) this.refresh();
    this.armClock();

    return () => {
      this.isMounted = false;
      listeners.delete(listener);
      if (this.frame) clearTimeout(this.frame);
      this.frame = null;
      this.armClock();
    };
  }

  armClock() {
    const target = this.isMounted ? (this.answer?.changesAt ?? null) : null;
    if (target === this.clockAt) return;
    if (this.clock) clearTimeout(this.clock);
    this.clock = null;
    this.clockAt = target;
    if (target === null) return;

    const delay = Math.min(LONGEST_DELAY_MS, Math.max(0, target - Date.now()) + 1);
    this.clock = setTimeout(() => {
      this.clock = null;
      this.clockAt = null;
      this.refresh();
    }, delay);
  }

  private hasMissedChanges(): boolean {
    if (!this.answer) return false;
    const { seen } = this.answer;
    const lastChangeOf = (table: string) => lastChanges.get(table) ?? 0;
    return this.tables ? this.tables.some((table) => lastChangeOf(table) > seen) : changeCount > seen;
  }

  private changed(table: string) {
    if (this.frame || (this.tables && !(this.tables as readonly string[]).includes(table))) return;
    const restMs = this.restedAt - LONGEST_REST_MS - performance.now();
    this.frame = setTimeout(
      () => {
        this.frame = null;
        this.refresh();
      },
      Math.max(RERUN_DELAY_MS, restMs),
    );
  }

  private refresh() {
    if (!this.isMounted || !this.answer) return;
    const previous = this.answer.value;
    const startedAt = performance.now();
    const { value } = this.run();
    const endedAt = performance.now();
    const restMs = Math.min(LONGEST_REST_MS, REST_FACTOR * (endedAt - startedAt));
    this.restedAt = Math.max(this.restedAt, endedAt) + restMs;
    this.armClock();
    if (!Object.is(value, previous)) this.repaint();
  }

  private run(): Answer<Value> {
    const seen = changeCount;
    const { value, changesAt } = withChangeTime(() => this.query(db));
    this.answer = { value: this.answer ? keepEqual(value, this.answer.value) : value, changesAt, seen };
    return this.answer;
  }
}

function isSameList(a: readonly unknown[], b: readonly unknown[]) {
  return a.length === b.length && a.every((value, index) => Object.is(value, b[index]));
}
