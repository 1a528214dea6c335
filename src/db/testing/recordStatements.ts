/*
 * Opens a database whose statements can be listed: a wrapped run notes each call before passing it
 * to the real connection, and record returns what one piece of work ran. Calls made directly on
 * the returned connection are not noted.
 */
import { openConnection } from "../../platform/database";
import type { DatabaseConnection } from "../../platform/databaseContract";
import { type AppDatabase, handleOver } from "../handle";
import { prepareConnection } from "../openDatabase";

export interface Statement {
  sql: string;
  params: readonly unknown[];
  rows: "lists" | "named";
}

/** A database that tells which statements some work runs on it. */
export function openRecorded(name: string) {
  const connection = openConnection(name);
  let statements: Statement[] = [];
  const run = (sql: string, params: readonly unknown[], rows: "lists") => {
    statements.push({ sql, params, rows });
    return connection.run(sql, params, rows);
  };
  const db = handleOver(() => ({ ...connection, run }) as DatabaseConnection);
  prepareConnection(connection, db);

  const record = (work: (db: AppDatabase) => unknown): Statement[] => {
    // A new array rather than an emptied one, so that lists returned earlier keep their
    // statements.
    statements = [];
    work(db);
    return statements;
  };
  return { db, connection, record };
}
