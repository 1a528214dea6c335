import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync, type SQLInputValue, type StatementSync } from "node:sqlite";
import { type Files, FolderFiles, MemoryFiles } from "./media/files";
import { SCHEMA_STEPS } from "./schema";

type Value = SQLInputValue | boolean | undefined;

/** All that the service keeps: its database and the uploaded files, in a folder or, for tests, in memory. */
export class Store {
  readonly files: Files;
  private readonly database: DatabaseSync;
  private readonly statements = new Map<string, StatementSync>();
  private isInTransaction = false;

  constructor(folder: string | null) {
    if (folder) mkdirSync(folder, { recursive: true });
    this.files = folder ? new FolderFiles(join(folder, "blobs")) : new MemoryFiles();
    this.database = new DatabaseSync(folder ? join(folder, "service.db") : ":memory:");
    this.database.exec("pragma journal_mode = wal; pragma synchronous = normal; pragma foreign_keys = on");
    this.bringUpToDate(folder);
  }

  first<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.statement(sql).get(...values.map(toSql)) as Row | undefined;
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.statement(sql).all(...values.map(toSql)) as Row[];
  }

  /** How many rows changed. */
  run(sql: string, ...values: Value[]): number {
    return Number(this.statement(sql).run(...values.map(toSql)).changes);
  }

  /** Columns named as the record's members; a row with the same key is replaced. */
  put(table: string, row: Record<string, Value>) {
    const columns = Object.keys(row);
    const marks = columns.map(() => "?").join(", ");
    this.run(
      `insert or replace into ${table} (${columns.join(", ")}) values (${marks})`,
      ...Object.values(row),
    );
  }

  /** All or nothing; inside another one it is part of that. */
  transaction<Result>(work: () => Result): Result {
    if (this.isInTransaction) return work();
    this.database.exec("begin immediate");
    this.isInTransaction = true;
    try {
      const result = work();
      this.database.exec("commit");
      return result;
    } catch (error) {
      this.database.exec("rollback");
      throw error;
    } finally {
      this.isInTransaction = false;
    }
  }

  tables(): string[] {
    const tables = this.all<{ name: string }>("select name from main.sqlite_schema where type = 'table'");
    return tables.map(({ name }) => name).filter((name) => !name.startsWith("sqlite_"));
  }

  /** Keeps a copy of the database in memory, in place of an earlier one. */
  save() {
    if (!this.hasCopy()) this.database.exec("attach ':memory:' as saved");
    this.transaction(() => {
      for (const table of this.tables()) {
        this.database.exec(`drop table if exists saved.${table}`);
        this.database.exec(`create table saved.${table} as select * from main.${table}`);
      }
    });
  }

  /** Puts the copy back. False when there is none. */
  restore(): boolean {
    if (!this.hasCopy()) return false;
    // Rows come back table by table, not in the order in which they refer to each other.
    this.database.exec("pragma foreign_keys = off");
    this.transaction(() => {
      for (const table of this.tables()) {
        this.database.exec(`delete from main.${table}`);
        this.database.exec(`insert into main.${table} select * from saved.${table}`);
      }
    });
    this.database.exec("pragma foreign_keys = on");
    return true;
  }

  close() {
    this.statements.clear();
    this.database.close();
  }

  private bringUpToDate(folder: string | null) {
    const { user_version: version } = this.first<{ user_version: number }>("pragma user_version")!;
    if (version > SCHEMA_STEPS.length) {
      throw new Error(
        `The data in ${folder} is from a newer version of Tolvex. Start that one, or choose another folder: DATA_DIR=…`,
      );
    }
    for (let done = version; done < SCHEMA_STEPS.length; done++) {
      this.transaction(() => this.database.exec(`${SCHEMA_STEPS[done]}; pragma user_version = ${done + 1}`));
    }
  }

  private hasCopy() {
    return this.first("select 1 from pragma_database_list where name = 'saved'") !== undefined;
  }

  private statement(sql: string) {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.database.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }
}

function toSql(value: Value): SQLInputValue {
  if (typeof value === "boolean") return value ? 1 : 0;
  return value ?? null;
}
