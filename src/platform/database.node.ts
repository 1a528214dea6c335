import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import { constants, DatabaseSync, type StatementSync } from "node:sqlite";
import {
  DATABASE_FILE_ENDINGS,
  type DatabaseConnection,
  type SqlValue,
  type TableListener,
} from "./databaseContract";
import { StatementCache } from "./statementCache";

const { SQLITE_DELETE, SQLITE_INSERT, SQLITE_OK, SQLITE_UPDATE } = constants;
const listeners = new Set<TableListener>();
let folder: string | null = null;

/** Takes ":memory:", a whole path, or a plain name: that file lasts as long as the process. */
export function openConnection(name: string): DatabaseConnection {
  const database = new DatabaseSync(pathOf(name));

  // Node has no notice of changed rows. What a statement may write, triggers included, is asked while it is prepared.
  let written = new Set<string>();
  database.setAuthorizer((action, table) => {
    if (table && (action === SQLITE_INSERT || action === SQLITE_UPDATE || action === SQLITE_DELETE)) {
      written.add(table);
    }
    return SQLITE_OK;
  });
  const statements = new StatementCache(
    (sql) => {
      written = new Set();
      const statement = database.prepare(sql);
      return { statement, tables: written, hasRows: statement.columns().length > 0 };
    },
    () => {}, // the garbage collector finalises them
  );

  return {
    run(sql: string, params: SqlValue[], rows: "lists" | "named") {
      const { statement, tables, hasRows } = statements.get(sql);
      const outcome = hasRows ? readRows(statement, params, rows) : write(statement, params);
      if (outcome.changes > 0) {
        for (const table of tables) for (const listener of listeners) listener(table);
      }
      return outcome;
    },
    exec(sql: string) {
      written = new Set(); // or the statement prepared last would count as writing all this
      database.exec(sql);
    },
    close: () => database.close(),
  } as DatabaseConnection;
}

export function deleteDatabaseFiles(name: string) {
  for (const ending of DATABASE_FILE_ENDINGS) {
    try {
      rmSync(pathOf(name) + ending, { force: true });
    } catch {
      // As on the phone: what can't be deleted stays.
    }
  }
}

export const isStorageFull = () => false;

export function onTableChange(listener: TableListener) {
  listeners.add(listener);
}

function readRows(statement: StatementSync, params: SqlValue[], rows: "lists" | "named") {
  statement.setReturnArrays(rows === "lists");
  const all = statement.all(...params);
  return { rows: all, changes: all.length, lastInsertRowId: 0 }; // changes matter for "returning" only
}

function write(statement: StatementSync, params: SqlValue[]) {
  const { changes, lastInsertRowid } = statement.run(...params);
  return { rows: [], changes: Number(changes), lastInsertRowId: Number(lastInsertRowid) };
}

function pathOf(name: string) {
  if (name === ":memory:" || isAbsolute(name)) return name;
  if (!folder) {
    const made = mkdtempSync(join(tmpdir(), "tolvex-databases-"));
    process.once("exit", () => rmSync(made, { recursive: true, force: true }));
    folder = made;
  }
  return join(folder, name);
}
