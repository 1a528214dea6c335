import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "./handle";
import { openDatabase } from "./openDatabase";
import { ftsSearch, ftsUpdate } from "./search";
import { addMessage } from "./testing/rows";

let db: AppDatabase;
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
});

function add(body: string, seq: number, message: Parameters<typeof addMessage>[3] = {}) {
  addMessage(db, body, seq, message);
  ftsUpdate(db, new Map([[body, body]]));
}
const found = (text: string, limit?: number) => ftsSearch(db, text, limit).map(({ messageId }) => messageId);

test("finds messages by the beginnings of their words, newest first", () => {
  add("Café at nine", 1);
  add("The cafeteria is open", 2, { serverTs: 90 });
  add("No café tonight", 3, { clientTs: 50 });
  add("A deleted café", 4, { deletedAt: 4 });
  add("A hidden café", 5, { hiddenLocally: true });
  expect(found(" CAFE ")).toEqual(["The cafeteria is open", "No café tonight", "Café at nine"]);
  expect(found("cafe", 1)).toEqual(["The cafeteria is open"]);
  expect(found("nin  caf")).toEqual(["Café at nine"]);
  expect(ftsSearch(db, "nine")).toEqual([
    { messageId: "Café at nine", conversationId: "chat", snippet: "Café at \u0001nine\u0002" },
  ]);
});

test.each([
  ['say "hi', ['They say "hi" there']],
  ["hi OR bye", []],
  ["NOT bye", []],
  ["body:hi", []],
  ["hi*", ['They say "hi" there']],
  ["hi !!", ['They say "hi" there']],
  ["h\0i", ['They say "hi" there']],
  ["(", []],
  ["👋", []],
  ["\ud800", []],
  [" \n ", []],
  [`${"hi ".repeat(20_000)}`, ['They say "hi" there']],
  [Array.from({ length: 3000 }, (_, index) => `word${index}`).join(" "), []],
])("takes any text as words: %.20j", (text, expected) => {
  add('They say "hi" there', 1);
  add("bye", 2);
  expect(found(text)).toEqual(expected);
});
