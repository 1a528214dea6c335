import { drizzle } from "drizzle-orm/expo-sqlite/driver";
import type { BaseSQLiteDatabase } from "drizzle-orm/sqlite-core";
import type { DatabaseConnection, StatementOutcome } from "../platform/databaseContract";

/** What functions that read or write take: the database itself or a transaction on it. */
export type AppDatabase = BaseSQLiteDatabase<"sync", { changes: number; lastInsertRowId: number }>;

/** For functions that must run inside a transaction. */
export type Transaction = Parameters<Parameters<AppDatabase["transaction"]>[0]>[0];

/** The query builder over a connection, which is asked for anew at each query. */
export function handleOver(connection: () => DatabaseConnection): AppDatabase {
  const client = {
    prepareSync: (sql: string) => ({
      executeSync: (params: unknown[]) => resultOf(connection().run(withoutShortcut(sql), params, "named")),
      executeForRawResultSync: (params: unknown[]) =>
        resultOf(connection().run(withoutShortcut(sql), params, "lists")),
    }),
  };
  // Typed for a whole expo-sqlite database, of which the driver calls this much.
  return drizzle(client as unknown as Parameters<typeof drizzle>[0]);
}

function resultOf<Row>({ rows, changes, lastInsertRowId }: StatementOutcome<Row>) {
  return { changes, lastInsertRowId, getAllSync: () => rows, getFirstSync: () => rows[0] ?? null };
}

/** SQLite empties a whole table in one stroke, without telling live queries. With a condition it tells them. */
function withoutShortcut(sql: string) {
  return /^\s*delete from [^\s]+\s*$/i.test(sql) ? `${sql} where 1` : sql;
}
