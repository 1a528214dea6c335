import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { sql } from "drizzle-orm";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setAppPhase } from "../platform/appState.node";
import { openConnection } from "../platform/database";
import { keepEmptyingLog, shrinkFiles } from "./erasing";
import { handleOver } from "./handle";
import { MIGRATIONS, migrateNow } from "./migrations";
import { openDatabase } from "./openDatabase";
import { messages } from "./schema/chats";
import { kv } from "./schema/queues";
import { ftsIndex, ftsSearch } from "./search";
import { addMessage } from "./testing/rows";

const SECRET = "zanzibar";

let folder: string;
let db: ReturnType<typeof openDatabase>["db"];
let close: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  folder = mkdtempSync(join(tmpdir(), "tolvex-erasing-"));
  ({ db, close } = openDatabase(join(folder, "chats.db")));
});
afterEach(() => {
  vi.useRealTimers();
  close();
  rmSync(folder, { recursive: true });
});

test.each([
  [1, () => vi.advanceTimersByTime(30_000)],
  [300, () => setAppPhase("background")],
])("of %i emptied messages no word stays in the files", (count, leave) => {
  keepEmptyingLog(db);
  const ids = Array.from({ length: count }, (_, index) => `m${index}`);
  db.transaction(() => {
    for (const id of ids) addMessage(db, id, 1, { content: { text: SECRET } });
    ftsIndex(db, new Map(ids.map((id) => [id, SECRET])));
  });
  expect(isReadable()).toBe(true);

  db.update(messages).set({ content: {} }).run();
  ftsIndex(db, new Map(ids.map((id) => [id, null])));
  leave();
  expect(isReadable()).toBe(false);
  setAppPhase("active");
});

test("a wipe also takes along what older versions of the app only marked as deleted", () => {
  db.run(sql`PRAGMA secure_delete = OFF`);
  db.insert(kv)
    .values({ key: "draft", value: SECRET.repeat(1000) })
    .run();
  db.delete(kv).run();
  shrinkFiles(db);
  expect(isReadable()).toBe(false);
});

test("the first start after an update takes along what the older version left", () => {
  close();
  const name = join(folder, "old.db");
  const connection = openConnection(name);
  const old = handleOver(() => connection);
  migrateNow(connection, old, MIGRATIONS);
  for (const id of ["gone", "kept"]) addMessage(old, id, 1, { content: { text: SECRET + id } });
  ftsIndex(old, new Map(["gone", "kept"].map((id) => [id, SECRET + id])));
  old.run(sql`delete from messages_fts where message_id = 'gone'`);
  old.delete(messages).where(sql`id = 'gone'`).run();
  connection.close();
  expect(isReadable(`${SECRET}gone`)).toBe(true);

  ({ db, close } = openDatabase(name));
  expect(isReadable(`${SECRET}gone`)).toBe(false);
  expect(ftsSearch(db, SECRET)).toHaveLength(1);
});

function isReadable(text = SECRET) {
  return readdirSync(folder).some((name) => readFileSync(join(folder, name)).includes(text));
}
