/*
 * Checks that signing out leaves nothing of the account behind, even when a part of it fails. The
 * first test breaks one step at a time and looks for leftovers in the key storage and the folders;
 * the others look into real databases in memory. The helpers read the tables from the database
 * itself, so a table added later is tested without a change here.
 */
import { sql } from "drizzle-orm";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as connection from "../db/connection";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { kv } from "../db/schema/queues";
import { LANGUAGE_KEY } from "../foundation/languageKey";
import { KEYS, secureStorage } from "../foundation/secureStorage";
import { FOLDERS } from "../media-pipeline/accountFolders";
import { fileStore } from "../platform/fileStore";
import { clearLocalData } from "./clearLocalData";
import { SIGN_OUT_STEPS, wipeAccount } from "./signOutSteps";

const { db } = openDatabase(":memory:");
/** A library's own folder. */
const PICKED = "cache/ImagePicker";

// One small file in each folder and one key, so that each step that clears them has something to
// leave behind.
beforeEach(async () => {
  await secureStorage.set(KEYS.e2ee, "the account's keys");
  for (const folder of [...Object.values(FOLDERS), PICKED]) {
    const file = await fileStore.write(`${folder}/picture.jpg`);
    await file.append(Uint8Array.of(1));
    await file.finish();
  }
});
// Else a step broken for one round would stay broken in the next.
afterEach(() => void vi.restoreAllMocks());

test.each(Object.keys(SIGN_OUT_STEPS))("when %s fails, the rest still goes", async (step) => {
  // Replaced on the object itself, so this works only as long as wipeAccount calls its steps
  // through SIGN_OUT_STEPS.
  vi.spyOn(SIGN_OUT_STEPS, step as keyof typeof SIGN_OUT_STEPS).mockImplementation(() => {
    throw new Error("Disk failure");
  });
  // The failure must still come out, after the other steps had their turn.
  expect(() => wipeAccount(db)).toThrow("Disk failure");

  // A broken step leaves its own things: for "clearOpened" that is ["clearOpened"]. For a step
  // outside this list nothing may be left.
  const ownWork = ["forgetKeys", "clearOpened", "clearDeviceFiles", "clearPassing"].filter(
    (owner) => owner === step,
  );
  // Polled, because some of the clearing may end only after wipeAccount has returned.
  await expect.poll(stepsWithLeftovers).toEqual(ownWork);
});

async function stepsWithLeftovers() {
  const { opened, ...others } = FOLDERS;
  const leftovers = {
    forgetKeys: await secureStorage.get(KEYS.e2ee),
    clearOpened: fileStore.list(opened).length,
    clearPassing: fileStore.list(PICKED).length,
    clearDeviceFiles: Object.values(others).flatMap((folder) => fileStore.list(folder)).length,
  };
  // No key reads as null and an empty folder as 0, so only steps with something left are named.
  return Object.entries(leftovers).flatMap(([step, left]) => (left ? [step] : []));
}

test("a database that takes no changes any more, as on a full disk, gives way to an empty one", () => {
  const { db } = connection;
  db.insert(kv).values({ key: "draft", value: "words" }).run();
  // From here on SQLite refuses each write on this connection but still reads. The handle taken
  // before the wipe must then show the empty database.
  db.run(sql`PRAGMA query_only = ON`);
  wipeAccount(db);
  expect(db.select().from(kv).all()).toEqual([]);
});

test("the wipe leaves no table out, and keeps the language", () => {
  const tables = accountTables(db);
  for (const table of tables) insertAnyRow(db, table);
  db.insert(kv).values({ key: LANGUAGE_KEY, value: "es" }).run();

  clearLocalData(db);
  // Only the language's row is left in kv; the row that insertAnyRow put there has to go.
  expect(tables.filter((table) => countRows(db, table) > 0)).toEqual(["kv"]);
  expect(db.select().from(kv).all()).toEqual([{ key: LANGUAGE_KEY, value: "es" }]);
});

test("only files that held something shrink, at the next wipe if this one was cut off", () => {
  const { db } = openDatabase(":memory:");
  const hasFreePages = () =>
    db.get<{ n: number }>(sql`select freelist_count as n from pragma_freelist_count`).n > 0;
  // A new database already has free pages, which makes it possible to see whether a wipe shrank
  // it.
  expect(hasFreePages()).toBe(true);
  clearLocalData(db);
  // No rows were deleted, so the slow shrinking was skipped.
  expect(hasFreePages()).toBe(true);

  db.insert(kv).values({ key: "draft", value: "words" }).run();
  // Only the next db.run fails. The deletions run through their own builders, so this one meets
  // the shrinking.
  vi.spyOn(db, "run").mockImplementationOnce(() => {
    throw new Error("Disk full");
  });
  clearLocalData(db);
  expect(hasFreePages()).toBe(true);
  // No new words were written in between: the note of the unfinished shrinking is what makes this
  // wipe try again.
  clearLocalData(db);
  expect(hasFreePages()).toBe(false);
  expect(db.select().from(kv).all()).toEqual([]);
});

function accountTables(db: AppDatabase) {
  const tables = db.all<{ name: string }>(sql`select name from sqlite_master where type = 'table'`);
  const names = tables.map(({ name }) => name).filter((name) => !name.startsWith("sqlite_"));
  // Leaves out the tables that the search index keeps for itself and those of the migrations. The
  // .+ needs at least one more character, so messages_fts itself is still tested.
  return names.filter((name) => !/^(messages_fts.+|.*migrations.*)$/.test(name));
}

function insertAnyRow(db: AppDatabase, table: string) {
  const columns = db.all<{ name: string }>(sql`select name from pragma_table_info(${table})`);
  const names = columns.map(({ name }) => sql.identifier(name));
  // '1' fits columns of any kind, as SQLite turns it into a number where the column holds numbers,
  // and it satisfies those that must not be null.
  db.run(sql`insert into ${sql.identifier(table)} (${sql.join(names, sql`, `)})
    values (${sql.join(
      names.map(() => sql`'1'`),
      sql`, `,
    )})`);
}

function countRows(db: AppDatabase, table: string) {
  return db.get<{ count: number }>(sql`select count(*) as count from ${sql.identifier(table)}`).count;
}
