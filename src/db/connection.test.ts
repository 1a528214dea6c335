/*
 * Damages the database file on disk and follows the connection through retry, repair and reset.
 * The one `db` and a statement prepared at the start are used throughout, which shows that both
 * outlive each reopening.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { sql } from "drizzle-orm";
import { expect, test } from "vitest";
import { databaseError, db, resetDatabase, retryDatabase } from "./connection";
import { kv } from "./schema/queues";

test("a file that can't be opened is kept until the person resets it", () => {
  db.insert(kv).values({ key: "language", value: "es" }).run();
  const allValues = db.select().from(kv).prepare();
  const { file } = db.get<{ file: string }>(sql`PRAGMA database_list`);
  // Moves the row from the write-ahead log into the main file, so that the copy read next contains
  // it.
  db.run(sql`PRAGMA wal_checkpoint(TRUNCATE)`);
  const good = readFileSync(file);

  const damaged = "not a database".repeat(100);
  writeFileSync(file, damaged);
  expect(retryDatabase()).toBe(databaseError());
  expect(databaseError()?.message).toMatch(/not a database/);
  expect(() => allValues.all()).toThrow(/not a database/);
  // The failed retry must not have written to the file.
  expect(readFileSync(file, "utf8")).toBe(damaged);

  writeFileSync(file, good);
  expect(retryDatabase()).toBeNull();
  expect(allValues.all()).toEqual([{ key: "language", value: "es" }]);

  expect(resetDatabase()).toBeNull();
  expect(allValues.all()).toEqual([]);
});
