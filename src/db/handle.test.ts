import { sql } from "drizzle-orm";
import { expect, test } from "vitest";
import { listConversations } from "./conversationQueries";
import type { DatabaseError } from "./DatabaseError";
import { listMessages } from "./messageQueries";
import { openDatabase } from "./openDatabase";
import { kv, outbox } from "./schema/queues";
import { addChat, addMessage, ME } from "./testing/rows";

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

test("a refused row is its writer's business", () => {
  const { db } = openDatabase(":memory:");
  addMessage(db, "first", 1);
  expect(failureOf(() => addMessage(db, "first", 1))).toEqual(["other", expect.any(String)]);
});

test("a stored text that can't be read costs a message its words, and is damage where something hangs on it", () => {
  const { db } = openDatabase(":memory:");
  addChat(db, "chat");
  addMessage(db, "good", 1);
  addMessage(db, "bad", 2);
  db.run(sql`update messages set content = '{"te' where id = 'bad'`);
  expect(listConversations(db, ME)[0]?.lastMessage?.content).toEqual({});
  const contents = listMessages(db, "chat", { limit: 2 }).map(({ message }) => message.content);
  expect(contents).toEqual([{}, { type: "text", text: "good" }]);

  db.run(
    sql`insert into outbox (id, conversation_id, op, payload, created_at) values ('1', 'chat', 'read', '{"se', 1)`,
  );
  expect(failureOf(() => db.select().from(outbox).all())).toEqual(["damaged", "A stored text is damaged"]);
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
