import { eq } from "drizzle-orm";
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { messages } from "../db/schema/chats";
import { kv } from "../db/schema/queues";
import { addChat, addMessage } from "../db/testing/rows";
import { MAX_BROADCAST_PEOPLE, useBroadcastStore } from "./broadcastStore";
import { stillInChats } from "./stillInChats";

let db: AppDatabase;
const store = useBroadcastStore.getState;

beforeEach(() => {
  db = openDatabase(":memory:").db;
  store().hydrate(db);
});

/** As after a restart. */
function reopened() {
  store().reset();
  store().hydrate(db);
  const { lists, sent } = store();
  return { lists, sent };
}

test("a list keeps its place and age when it is changed, and names everybody once", () => {
  const id = store().save({ name: "Family", userIds: ["ana", "ben", "ana"] });
  store().save({ name: "Work", userIds: ["cleo"] });
  const [{ createdAt }] = store().lists;
  const many = Array.from({ length: 300 }, (_, index) => `person ${index}`);
  store().save({ id, name: "All", userIds: ["ben", ...many] });

  const [first, second] = reopened().lists;
  expect(first).toEqual({
    ...{ id, name: "All", createdAt },
    userIds: ["ben", ...many.slice(0, MAX_BROADCAST_PEOPLE - 1)],
  });
  expect(second).toMatchObject({ name: "Work", userIds: ["cleo"] });
});

test("only the last 300 sends are kept, and those of a deleted list go with it", () => {
  const [family, work] = ["Family", "Work"].map((name) => store().save({ name, userIds: ["ana"] }));
  const send = (listId: string, at: number) => store().record({ listId, preview: "Hi", at, chats: 1 });
  send(family, 0);
  for (let at = 1; at <= 300; at++) send(at % 100 === 0 ? family : work, at);
  expect(reopened().sent).toHaveLength(300);
  store().remove(work);
  expect(reopened().sent.map(({ at }) => at)).toEqual([300, 200, 100]);
});

test("what is gone from all chats is gone from the list's history, and what is hidden is hidden there", () => {
  addChat(db, "chat", { kind: "direct" });
  for (const id of ["a", "b", "c"]) addMessage(db, id, 1, { seq: null });
  const record = (preview: string, messageIds?: string[]) =>
    store().record({ listId: "list", preview, at: 1, chats: 1, messageIds });
  record("From before");
  record("Gone", ["a", "deleted long ago"]);
  record("Still there", ["a", "b"]);
  db.update(messages).set({ deletedAt: 1 }).where(eq(messages.id, "a")).run();
  const shown = ["Still there", "From before"];
  expect(stillInChats(db, store().sent).map(({ preview }) => preview)).toEqual(shown);
  expect(stillInChats(db, store().sent, new Set(["chat"]))).toHaveLength(1);
  expect(reopened().sent.map(({ preview }) => preview)).toEqual(shown);
  expect(db.select().from(kv).get()?.value).not.toContain("Gone");
});

test.each([
  ["null", 0],
  ["{", 0],
  ['{"lists":{},"sent":7}', 0],
  ['{"lists":[{"id":"a","userIds":[]},{"id":"b","name":"B","userIds":[]}],"sent":[{"id":"c"}]}', 1],
])("what can't be read in %s counts as absent", (value, readable) => {
  db.insert(kv).values({ key: "broadcasts", value }).run();
  const { lists, sent } = reopened();
  expect([lists.length, sent.length]).toEqual([readable, 0]);
});
