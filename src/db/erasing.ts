import { sql } from "drizzle-orm";
import { appState } from "../platform/appState";
import { onTableChange } from "../platform/database";
import type { AppDatabase } from "./handle";

// Deleted rows are overwritten in the database's own file. But changes first go to a log beside it, and there each
// older version of a row stays readable until the log is emptied.

const LONGEST_IN_LOG_MS = 30_000;

/** Empties the log some time after each change, and at once when the person leaves. */
export function keepEmptyingLog(db: AppDatabase) {
  let timer: ReturnType<typeof setTimeout> | null = null;
  onTableChange(() => {
    timer ??= setTimeout(empty, LONGEST_IN_LOG_MS);
  });
  appState.onChange((phase) => {
    if (phase === "background" && timer) empty();
  });

  function empty() {
    if (timer) clearTimeout(timer);
    timer = null;
    try {
      emptyLog(db);
    } catch {
      // The next change brings another try.
    }
  }
}

/** Not inside a transaction. */
function emptyLog(db: AppDatabase) {
  db.run(sql`PRAGMA wal_checkpoint(TRUNCATE)`);
}

/**
 * For a database that was emptied: the file shrinks to what is left, and nothing older stays in it or beside it. On a
 * full disk it can't shrink, and the answer is false.
 */
export function shrinkFiles(db: AppDatabase): boolean {
  let hasShrunk = true;
  try {
    db.run(sql`VACUUM`);
  } catch {
    hasShrunk = false; // it only matters for what was deleted before the app overwrote deleted rows
  }
  emptyLog(db);
  return hasShrunk;
}
