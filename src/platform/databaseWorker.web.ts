import initSqlite, { type Database, type PreparedStatement, type SAHPoolUtil } from "@sqlite.org/sqlite-wasm";
import wasmUrl from "@sqlite.org/sqlite-wasm/sqlite3.wasm";
import { DATABASE_FILE_ENDINGS, type SqlValue, type StatementOutcome } from "./databaseContract";
import { answerPage, type Mailbox } from "./sharedMailbox.web";
import { StatementCache } from "./statementCache";

/** What the page asks for; `file` is the name of a database. */
export type DatabaseRequest =
  | { do: "open" | "close" | "delete"; file: string }
  | { do: "exec"; file: string; sql: string }
  | { do: "run"; file: string; sql: string; params: readonly unknown[]; rows: "lists" | "named" };

export type DatabaseAnswer = { outcome?: StatementOutcome; changedTables: string[] };

export type WorkerNotice =
  { state: "ready" } | { state: "waiting" } | { state: "failed"; name: string; message: string };

type OpenFile = { database: Database; statements: StatementCache<PreparedStatement> };

/** For one more account: its database, up to two files beside it, and one that SQLite may make for a moment. */
const SPARE_FILES = 4;
/** Each takes its time to make, and at the first start somebody waits for it. The next one shall find enough, too. */
const FIRST_FILES = SPARE_FILES + 2;
const LOCK = "tolvex-database";
/** A page that reloads finds its old worker still closing; only a wait beyond that means another tab. */
const OTHER_TAB_AFTER_MS = 1000;
/** From the end of a page's worker to the start of the next one, when the page loads anew. */
const RELOAD_MS = 2000;

let sqlite: Awaited<ReturnType<typeof initSqlite>>;
let pool: SAHPoolUtil;
const openFiles = new Map<string, OpenFile>();
const changedTables = new Set<string>();

self.onmessage = async ({ data: mailbox }: MessageEvent<Mailbox>) => {
  try {
    await withFiles(async () => {
      await loadSqlite();
      tell({ state: "ready" });
      answerPage(mailbox, (request) => answer(request as DatabaseRequest));
      for (const file of openFiles.keys()) close(file);
      pool.pauseVfs();
    });
  } catch (error) {
    const { name, message } = error instanceof Error ? error : new Error(String(error));
    tell({ state: "failed", name, message });
  }
  self.close();
};

/** One tab at a time has the files, for longer than its page lives: the next one never finds them in use. */
async function withFiles(work: () => Promise<void>) {
  let hasWaited = false;
  const notice = setTimeout(() => {
    hasWaited = true;
    tell({ state: "waiting" });
  }, OTHER_TAB_AFTER_MS);
  const workWith = async (lock: Lock | null) => {
    if (!lock) return false;
    clearTimeout(notice);
    await work();
    return true;
  };

  while (!(await navigator.locks.request(LOCK, (lock) => !hasWaited && workWith(lock)))) {
    // The other tab let go of them, but perhaps only to load anew. The person is there, not here.
    await new Promise((resolve) => setTimeout(resolve, RELOAD_MS));
    if (await navigator.locks.request(LOCK, { ifAvailable: true }, workWith)) return;
  }
}

function tell(notice: WorkerNotice) {
  self.postMessage(notice);
}

async function loadSqlite() {
  // Its other ways to keep files would start workers of their own.
  Object.assign(globalThis, { sqlite3ApiConfig: { disable: { vfs: { opfs: true, "opfs-wl": true } } } });
  const load = initSqlite as (options: { locateFile: () => string }) => ReturnType<typeof initSqlite>;
  sqlite = await load({ locateFile: () => wasmUrl });
  pool = await sqlite.installOpfsSAHPoolVfs({
    initialCapacity: FIRST_FILES,
    preserveOnInitFailure: true, // otherwise one failed start deletes every database
  });
  await pool.reserveMinimumCapacity(pool.getFileCount() + SPARE_FILES);
}

function answer(request: DatabaseRequest): DatabaseAnswer {
  const outcome = carryOut(request);
  const tables = [...changedTables];
  changedTables.clear();
  return { outcome, changedTables: tables };
}

function carryOut(request: DatabaseRequest): StatementOutcome | undefined {
  switch (request.do) {
    case "open":
      open(request.file);
      return;
    case "close":
      close(request.file);
      return;
    case "delete":
      for (const ending of DATABASE_FILE_ENDINGS) pool.unlink(`/${request.file}${ending}`);
      return;
    case "exec":
      fileOf(request).database.exec(request.sql);
      return;
    case "run":
      return run(fileOf(request), request.sql, request.params, request.rows);
  }
}

function open(file: string) {
  close(file);
  const database = new pool.OpfsSAHPoolDb(`/${file}`);
  // Without shared memory between processes, a write-ahead log needs the file to itself.
  database.exec("PRAGMA locking_mode = exclusive");
  sqlite.capi.sqlite3_update_hook(
    database.pointer!,
    (_, _change, _database, table) => changedTables.add(table),
    0,
  );
  const statements = new StatementCache(
    (sql) => database.prepare(sql),
    (statement) => void statement.finalize(),
  );
  openFiles.set(file, { database, statements });
}

function close(file: string) {
  const opened = openFiles.get(file);
  openFiles.delete(file);
  opened?.statements.clear();
  opened?.database.close();
}

function fileOf({ file }: DatabaseRequest) {
  const opened = openFiles.get(file);
  if (!opened) throw new Error("The local database is not open");
  return opened;
}

function run(
  { database, statements }: OpenFile,
  sql: string,
  params: readonly unknown[],
  rows: "lists" | "named",
) {
  const statement = statements.get(sql);
  const read: (SqlValue[] | Record<string, SqlValue>)[] = [];
  try {
    if (params.length > 0) statement.bind(params as SqlValue[]);
    while (statement.step()) {
      read.push((rows === "lists" ? statement.get([]) : statement.get({})) as SqlValue[]);
    }
  } finally {
    statement.reset(true);
  }
  return {
    rows: read,
    changes: Number(database.changes()),
    lastInsertRowId: Number(sqlite.capi.sqlite3_last_insert_rowid(database.pointer!)),
  };
}
