/*
 * Checks which objects keepEqual hands back, mostly by identity with toBe. Deeply equal parts must
 * be the previous objects, while the value around them is a new one as soon as something differs.
 */
import { expect, test } from "vitest";
import { keepEqual } from "./keepEqual";

const row = (id: string, text = "") => ({ id, text, content: { type: "text", mentions: [id] } });

test("equal values come back as the previous objects", () => {
  const values = [
    [row("a"), row("b")],
    { rows: [row("a")], total: 1 },
    new Map([["a", [row("a")]]]),
    [],
    null,
    "a",
  ];
  for (const previous of values) expect(keepEqual(structuredClone(previous), previous)).toBe(previous);
});

test.each([
  ["a changed row", ["a", "b2", "c"]],
  ["a row that moved up", ["c", "a", "b"]],
  ["a new row in front", ["n", "a", "b", "c"]],
  ["a new row at the end", ["a", "b", "c", "n"]],
  ["a row that left", ["a", "c"]],
  ["nothing left", []],
])("in a list with %s the others stay the same objects", (_, ids) => {
  const previous = ["a", "b", "c"].map((id) => row(id));
  const next = ids.map((id) => row(id));
  // With c, a, b after a, b, c neither end matches, so all three rows go through the lookup by
  // JSON text.
  const kept = keepEqual(next, previous);
  expect(kept).toEqual(next);
  expect(kept).not.toBe(previous);
  for (const item of kept) {
    const before = previous.find((other) => other.id === item.id);
    if (before) expect(item).toBe(before);
  }
});

test("what only looks equal is taken anew", () => {
  expect(keepEqual(new Date(2), new Date(1))).toEqual(new Date(2));
  expect(keepEqual({ a: undefined }, {})).toEqual({ a: undefined });
  // JSON.stringify throws on both big integers, so the lookup offers 2n under the same undefined
  // key; isSame then turns it down and 1n stays.
  expect(keepEqual<unknown>([1n], [2n])).toEqual([1n]);
});
