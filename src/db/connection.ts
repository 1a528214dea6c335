import { databaseName } from "../foundation/accountSlots";
import { deleteDatabaseFiles, openConnection } from "../platform/database";
import type { DatabaseConnection } from "../platform/databaseContract";
import type { DatabaseError } from "./DatabaseError";
import { type AppDatabase, databaseErrorFrom, handleOver } from "./handle";
import { prepareConnection } from "./openDatabase";

export type { AppDatabase } from "./handle";
export { deleteDatabaseFiles, openConnection };

/** Fixed for the life of the process: switching accounts restarts the app. */
export const DB_NAME = databaseName();

let connection: DatabaseConnection | null = null;
let openError: Error | null = null;
const failureListeners = new Set<(error: DatabaseError) => void>();

/** The account's database. The same object over retries and resets; throws while nothing is open. */
export const db: AppDatabase = handleOver(
  () => {
    if (openError) throw openError;
    if (!connection) throw new Error("The local database is not open");
    return connection;
  },
  (error) => {
    for (const listener of failureListeners) listener(error);
  },
);

open();

/** Why the database can't be used, or null. */
export function databaseError() {
  return openError ?? connection?.lost ?? null;
}

/** Hears of each statement that fails while the database is open, whoever ran it. Answers how to stop listening. */
export function onDatabaseFailure(listener: (error: DatabaseError) => void) {
  failureListeners.add(listener);
  return () => {
    failureListeners.delete(listener);
  };
}

export function retryDatabase() {
  close();
  return open();
}

/** Starts over with an empty database. */
export function resetDatabase() {
  close();
  deleteDatabaseFiles(DB_NAME);
  return open();
}

function open() {
  openError = null;
  try {
    connection = openConnection(DB_NAME);
    prepareConnection(connection, db);
  } catch (error) {
    openError = databaseErrorFrom(error);
  }
  return openError;
}

function close() {
  try {
    connection?.close();
  } catch {
    // A broken connection may refuse; the next open shows whether that matters.
  }
  connection = null;
}
