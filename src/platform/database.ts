import { File, Paths } from "expo-file-system";
import { addDatabaseChangeListener, openDatabaseSync, type SQLiteStatement } from "expo-sqlite";
import {
  DATABASE_FILE_ENDINGS,
  type DatabaseConnection,
  type SqlValue,
  type TableListener,
} from "./databaseContract";
import { StatementCache } from "./statementCache";

/** Less is as good as nothing: SQLite wants some of it before the first row. */
const LEAST_FREE_BYTES = 2 ** 20;

export function openConnection(name: string): DatabaseConnection {
  const database = openDatabaseSync(name, { enableChangeListener: true });
  const statements = new StatementCache((sql) => database.prepareSync(sql), finalize);
  return {
    run(sql: string, params: SqlValue[], rows: "lists" | "named") {
      const statement = statements.get(sql);
      const result =
        rows === "lists" ? statement.executeForRawResultSync(params) : statement.executeSync(params);
      // Read to the end at once: an open cursor would hold back the write-ahead log.
      return { rows: result.getAllSync(), changes: result.changes, lastInsertRowId: result.lastInsertRowId };
    },
    exec: (sql: string) => database.execSync(sql),
    close: () => database.closeSync(), // finalises the statements too
  } as DatabaseConnection;
}

export function deleteDatabaseFiles(name: string) {
  for (const ending of DATABASE_FILE_ENDINGS) {
    try {
      const file = new File(Paths.document, "SQLite", name + ending);
      if (file.exists) file.delete();
    } catch {
      // What can't be deleted stays; opening the file again shows whether it is of use.
    }
  }
}

/** For failures that may have another reason. */
export function isStorageFull() {
  return Paths.availableDiskSpace < LEAST_FREE_BYTES;
}

export function onTableChange(listener: TableListener) {
  addDatabaseChangeListener((event) => listener(event.tableName));
}

function finalize(statement: SQLiteStatement) {
  try {
    statement.finalizeSync();
  } catch {
    // It is gone all the same: SQLite only repeats the error of the statement's last run.
  }
}
