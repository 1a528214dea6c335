/*
 * Runs the message search against a fresh in-memory database for each test. `add` stores a message
 * and indexes its text, then `found` reduces the hits to their ids. The cases cover order and
 * limits, chats left out, emoji, scripts without spaces, and input that looks like search syntax.
 */
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "./handle";
import { openDatabase } from "./openDatabase";
import { ftsIndex, ftsSearch } from "./search";
import { ANA, addMessage } from "./testing/rows";

let db: AppDatabase;
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
});

/**
 * The text doubles as the message's id. The row must be stored first: `ftsIndex` joins on that id
 * and writes nothing for an unknown one.
 */
function add(body: string, seq: number, message: Parameters<typeof addMessage>[3] = {}) {
  addMessage(db, body, seq, message);
  ftsIndex(db, new Map([[body, body]]));
}
const found = (text: string, options?: Parameters<typeof ftsSearch>[2]) =>
  ftsSearch(db, text, options).map(({ messageId }) => messageId);

test("finds messages by the beginnings of their words, newest first", () => {
  add("Café at nine", 1);
  // The service's time goes before the client's: this one sorts at 90, the next at 50, the first
  // at 1.
  add("The cafeteria is open", 2, { serverTs: 90 });
  add("No café tonight", 3, { clientTs: 50 });
  add("A deleted café", 4, { deletedAt: 4 });
  add("A hidden café", 5, { hiddenLocally: true });
  expect(found(" CAFE ")).toEqual(["The cafeteria is open", "No café tonight", "Café at nine"]);
  expect(found("cafe", { limit: 1 })).toEqual(["The cafeteria is open"]);
  expect(found("nin  caf")).toEqual(["Café at nine"]);
  expect(ftsSearch(db, "nine")).toEqual([
    {
      ...{ messageId: "Café at nine", conversationId: "chat", senderId: ANA, at: 1 },
      snippet: "Café at \u0001nine\u0002",
    },
  ]);
});

test("a frequent word is found in the newest messages first, wherever their rows stand, and a rare one in all", () => {
  add("seldom", 1);
  db.transaction(() => {
    // Older messages come later, when somebody scrolls up.
    for (let at = 4100; at > 1; at--) add(`so it is ${at}`, at);
  });
  expect(found("s", { limit: 2 })).toEqual(["so it is 4100", "so it is 4099"]);
  // The 2000 newest messages can't fill this limit, so a second pass covers all: 4099 texts with
  // "so" and the one "seldom".
  expect(found("s", { limit: 4100 })).toHaveLength(4100);
  expect(found("sel")).toEqual(["seldom"]);
});

test("what is left out takes no place from the other finds", () => {
  add("An older café", 1);
  add("A secret café", 2, { conversationId: "locked" });
  expect(found("c", { limit: 1, without: new Set(["locked"]) })).toEqual(["An older café"]);
});

test.each([
  ["👋", ["[👋🏽] Hi from the coast ❤️", `…${"so ".repeat(13)}[👋]`]],
  ["❤️", ["👋🏽 Hi from the coast [❤️]"]],
  ["👋 ❤", ["[👋🏽] Hi from the coast ❤️"]],
  ["hi 👋", ["👋🏽 [Hi] from the coast ❤️"]],
  ["👋🏿", []],
  ["コーヒー", ["美味しい[コーヒー]でした, wow"]],
  ["wow 美味", ["美味しいコーヒーでした, [wow]"]],
  ["bye ❤️", []],
])("emoji, and words without spaces between them, are found too: %s", (text, expected) => {
  // The hand starts at unit 301 (4 + 99 × 3). The 40 units kept before it begin with a space,
  // which is cut off, so "so " stands there 13 times.
  add(`Bye ${"so ".repeat(99)}👋`, 1);
  add("👋🏽 Hi from the coast ❤️", 2);
  add("美味しいコーヒーでした, wow", 0);
  add("A secret 👋 ❤️", 3, { conversationId: "locked" });
  const hits = ftsSearch(db, text, { without: new Set(["locked"]) });
  expect(hits.map(({ snippet }) => snippet.replace("\u0001", "[").replace("\u0002", "]"))).toEqual(expected);
});

// Quoting turns operators into plain words: "hi OR bye" needs all three in one message. The 20,000
// repeats shrink to one term.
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
