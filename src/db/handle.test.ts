import { sql } from "drizzle-orm";
import { expect, test } from "vitest";
import type { DatabaseError } from "./DatabaseError";
import { openDatabase } from "./openDatabase";
import { messages } from "./schema/chats";
import { kv } from "./schema/queues";
import { addMessage } from "./testing/rows";

test("a full disk is named as the reason, and what had begun is undone", () => {
  const { db } = openDatabase(":memory:");
  db.run(sql`PRAGMA max_page_count = 1`); // no more than there are
  const write = () =>
    db.transaction((tx) => {
      tx.insert(kv).values({ key: "small", value: "" }).run();
      tx.insert(kv)
        .values({ key: "large", value: "x".repeat(100_000) })
        .run();
    });
  expect(failureOf(write)).toEqual(["full", "database or disk is full"]);
  expect(db.select().from(kv).all()).toEqual([]);

  db.run(sql`PRAGMA max_page_count = 1000000`);
  write();
  expect(db.select().from(kv).all()).toHaveLength(2);
});

test("a stored text that can't be read is damage, a refused row is its writer's business", () => {
  const { db } = openDatabase(":memory:");
  addMessage(db, "first", 1);
  expect(failureOf(() => addMessage(db, "first", 1))).toEqual(["other", expect.any(String)]);
  db.run(sql`update messages set content = '{"te'`);
  expect(failureOf(() => db.select().from(messages).all())).toEqual(["damaged", "A stored text is damaged"]);
});

function failureOf(run: () => unknown) {
  try {
    run();
  } catch (error) {
    const { failure, message } = error as DatabaseError;
    return [failure, message];
  }
  return [];
}
