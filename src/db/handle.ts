import type { SQL } from "drizzle-orm";
import { drizzle } from "drizzle-orm/expo-sqlite/driver";
import type { BaseSQLiteDatabase } from "drizzle-orm/sqlite-core";
import { isStorageFull } from "../platform/database";
import type { DatabaseConnection, StatementOutcome } from "../platform/databaseContract";
import { DatabaseError } from "./DatabaseError";

/** What functions that read or write take: the database itself or a transaction on it. */
export type AppDatabase = BaseSQLiteDatabase<"sync", { changes: number; lastInsertRowId: number }>;

/** For functions that must run inside a transaction. */
export type Transaction = Parameters<Parameters<AppDatabase["transaction"]>[0]>[0];

/** The query builder over a connection, which is asked for anew at each query. `onFailure` hears what went wrong. */
export function handleOver(
  connection: () => DatabaseConnection,
  onFailure: (error: DatabaseError) => void = () => {},
): AppDatabase {
  function execute(sql: string, params: unknown[], rows: "lists" | "named") {
    const open = connection();
    try {
      return resultOf(open.run(withoutShortcut(sql), params, rows as "named")); // the builder knows which rows
    } catch (cause) {
      // When the disk is full or broken, SQLite has rolled back by itself. The builder then throws what led here.
      if (sql.startsWith("rollback")) return resultOf({ rows: [], changes: 0, lastInsertRowId: 0 });
      const error = databaseErrorFrom(cause);
      onFailure(error);
      throw error;
    }
  }
  const client = {
    prepareSync: (sql: string) => ({
      executeSync: (params: unknown[]) => execute(sql, params, "named"),
      executeForRawResultSync: (params: unknown[]) => execute(sql, params, "lists"),
    }),
  };
  // Typed for a whole expo-sqlite database, of which the driver calls this much.
  const db: AppDatabase = drizzle(client as unknown as Parameters<typeof drizzle>[0]);
  showReasons(db);
  return db;
}

/** The builder's errors name the statement, sometimes pages of it, and hide why it failed. */
function showReasons(db: AppDatabase) {
  const { session } = db as unknown as { session: { run(query: SQL): unknown } };
  const run = session.run.bind(session);
  session.run = (query) => {
    try {
      return run(query);
    } catch (error) {
      throw (error as Error).cause ?? error;
    }
  };
}

function resultOf<Row>({ rows, changes, lastInsertRowId }: StatementOutcome<Row>) {
  return { changes, lastInsertRowId, getAllSync: () => rows, getFirstSync: () => rows[0] ?? null };
}

/** SQLite empties a whole table in one stroke, without telling live queries. With a condition it tells them. */
function withoutShortcut(sql: string) {
  return /^\s*delete from [^\s]+\s*$/i.test(sql) ? `${sql} where 1` : sql;
}

// What SQLite says, in the same words on every platform. Its result codes don't always come along.
const FULL = /database or disk is full/;
const DAMAGED =
  /disk image is malformed|not a database|malformed database schema|fts5: (corrupt|checksum|missing)/;
/** For want of space, or because the file is damaged. */
const UNUSABLE = /disk I\/O error|open database/;

/** Sorts what SQLite and the storage below it throw. */
export function databaseErrorFrom(cause: unknown): DatabaseError {
  if (cause instanceof DatabaseError) return cause;
  const { name, message } = cause instanceof Error ? cause : new Error(String(cause));
  const isUnusable = UNUSABLE.test(message);
  const isFull = FULL.test(message) || name === "QuotaExceededError" || (isUnusable && isStorageFull());
  const failure = isFull ? "full" : isUnusable || DAMAGED.test(message) ? "damaged" : "other";
  return new DatabaseError(failure, message.replace(/^.*code \d+: /s, ""));
}
