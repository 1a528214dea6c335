/*
 * Exercises mentions on the way in and on the way out. While writing, the text before the caret
 * gives a query, the query selects candidates, the chosen one replaces what was typed, and pruning
 * drops mentions whose text is gone. While reading, stored content is filtered for well-formed
 * mentions and the text is cut into runs. "Ann" is a beginning of "Ann Lee" so that the order of
 * searching matters.
 */
import { describe, expect, test } from "vitest";
import {
  applyMention,
  EVERYONE,
  filterCandidates,
  mentionQueryAt,
  mentionsMe,
  mentionsOf,
  pruneMentions,
  splitMentions,
  splitRich,
} from "./mentions";

const ann = { userId: "1", name: "Ann" };
const annLee = { userId: "2", name: "Ann Lee" };
const bo = { userId: "3", name: "Bo" };

describe("writing a mention", () => {
  // A caret past the end, such as 99, reads the whole text. The at sign in "me@x" follows a letter
  // and starts nothing, a space ends the query, and 32 characters are the longest query accepted.
  test.each([
    ["hi @an", 6, { start: 3, query: "an" }],
    ["hi *@an", 99, { start: 4, query: "an" }],
    ["@", 1, { start: 0, query: "" }],
    ["@an", 0, null],
    ["mail me@x", 9, null],
    ["@an b", 5, null],
    [`@${"a".repeat(32)}`, 33, { start: 0, query: "a".repeat(32) }],
    [`@${"a".repeat(33)}`, 34, null],
  ])("%j with the caret at %i", (text, caret, query) => {
    expect(mentionQueryAt(text, caret)).toEqual(query);
  });

  test.each([
    ["hi @an", 6, "hi @Ann ", 8],
    ["hi @an x", 6, "hi @Ann x", 7],
    ["hi @anx", 6, "hi @Ann x", 8],
  ])("%j becomes %j", (text, caret, after, caretAfter) => {
    expect(applyMention(text, caret, ann)).toEqual({ text: after, caret: caretAfter, mention: ann });
  });

  test("is offered for the username and for each word of the name", () => {
    const people = [EVERYONE, { ...annLee, username: "lee_ann" }, { ...bo, username: "robert" }];
    const names = (query: string) => filterCandidates(people, query).map(({ name }) => name);
    // Only beginnings of words count, so "ee" misses "Lee"; "rob" finds Bo through his username.
    expect([names(" LE "), names("ann"), names("rob"), names("ee")]).toEqual([
      ["Ann Lee"],
      ["Ann Lee"],
      ["Bo"],
      [],
    ]);
    expect(filterCandidates(people, "", 2)).toHaveLength(2);
  });

  test("calls everyone only when nobody else is meant, and finds names without their accents", () => {
    const [ali, perez] = [
      { userId: "3", name: "Ali", username: "ali" },
      { userId: "4", name: "Eva Pérez", username: "eva" },
    ];
    const names = (query: string) => filterCandidates([EVERYONE, ali, perez], query).map(({ name }) => name);
    // "al" fits both "all" and "Ali", and "ev" fits "everyone" and "Eva"; the person comes first
    // each time. An empty query keeps the given order.
    expect([names(""), names("al"), names("ev"), names("per")]).toEqual([
      ["all", "Ali", "Eva Pérez"],
      ["Ali", "all"],
      ["Eva Pérez", "all"],
      ["Eva Pérez"],
    ]);
  });

  test("ends when its text is gone", () => {
    expect(pruneMentions("x@Ann @Ann", [bo, ann, { ...ann, name: "A" }])).toEqual([ann]);
  });
});

describe("reading mentions", () => {
  const shown = (runs: { text: string; mention?: { userId: string } }[]) =>
    runs.map(({ text, mention }) => (mention ? `[${mention.userId}:${text}]` : text)).join("");

  test.each([
    ["hi @Ann Lee and @Ann", "hi [2:@Ann Lee] and [1:@Ann]"],
    ["x@Ann *@Bo* @Bo,", "x@Ann *[3:@Bo]* [3:@Bo],"],
    ["@Annabel", "[1:@Ann]abel"],
    ["", ""],
  ])("%j", (text, expected) => {
    const runs = splitMentions(text, [ann, annLee, bo]);
    expect(shown(runs)).toBe(expected);
    expect(runs.every(({ text: part, start }) => text.startsWith(part, start))).toBe(true);
  });

  test("a link keeps the names in it", () => {
    const text = "@Bo https://a.bc/?q=_@Bo @Bo";
    const runs = splitRich(text, [bo]);
    expect(shown(runs)).toBe("[3:@Bo] https://a.bc/?q=_@Bo [3:@Bo]");
    expect(runs.map(({ start }) => start)).toEqual([0, 3, 4, 24, 25]);
  });

  test("malformed ones are dropped", () => {
    expect(
      mentionsOf({ mentions: [null, "x", { userId: 1, name: "A" }, { userId: "1", name: "" }, ann] }),
    ).toEqual([ann]);
    expect([mentionsOf({ mentions: {} }), mentionsOf(null)]).toEqual([[], []]);
  });

  test("everyone includes me", () => {
    expect([
      mentionsMe(ann, "1"),
      mentionsMe(EVERYONE, "1"),
      mentionsMe(bo, "1"),
      mentionsMe(bo, null),
    ]).toEqual([true, true, false, false]);
  });
});
