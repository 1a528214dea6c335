export type SqlValue = string | number | null;
type NamedRow = Record<string, SqlValue>;

/** One open database file. Everything happens at once, on the calling thread. */
export interface DatabaseConnection {
  /** Runs one statement, which is kept prepared under its text for the next time. */
  run(sql: string, params: readonly unknown[], rows: "lists"): StatementOutcome<SqlValue[]>;
  run(sql: string, params: readonly unknown[], rows: "named"): StatementOutcome<NamedRow>;
  /** Runs several statements without parameters. */
  exec(sql: string): void;
  close(): void;
  /** Set once the database stopped answering for good; from then on every call throws it. */
  readonly lost?: Error;
}

export interface StatementOutcome<Row = SqlValue[] | NamedRow> {
  rows: Row[];
  changes: number;
  lastInsertRowId: number;
}

/** Called with a table's name, at least once for each statement that changed rows in it. */
export type TableListener = (table: string) => void;

/** What a database file leaves beside itself. */
export const DATABASE_FILE_ENDINGS = ["", "-wal", "-shm", "-journal"];
