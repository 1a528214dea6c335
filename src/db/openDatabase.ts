import { openConnection } from "../platform/database";
import type { DatabaseConnection } from "../platform/databaseContract";
import { type AppDatabase, handleOver } from "./handle";
import { MIGRATIONS, migrateNow } from "./migrations";
import { eraseRemovedWords } from "./search";

/** Opens and migrates any database file. The app's own is `db`; tests hold those of several phones at once. */
export function openDatabase(name: string): { db: AppDatabase; close: () => void } {
  const connection = openConnection(name);
  const db = handleOver(() => connection);
  prepareConnection(connection, db);
  return { db, close: () => connection.close() };
}

export function prepareConnection(connection: DatabaseConnection, db: AppDatabase) {
  // Without "secure_delete", what was deleted stays readable in the file until something else is written over it.
  connection.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON;
    PRAGMA secure_delete = ON;`);
  migrateNow(connection, db, MIGRATIONS);
  eraseRemovedWords(db);
}
