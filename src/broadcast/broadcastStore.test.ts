import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { kv } from "../db/schema/queues";
import { MAX_BROADCAST_PEOPLE, useBroadcastStore } from "./broadcastStore";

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
