/*
 * Checks how splitMarked cuts text, including empty, adjacent, unclosed and stray marks.
 */
import { expect, test } from "vitest";
import { splitMarked } from "./splitMarked";

test.each([
  ["", []],
  ["ab", ["ab"]],
  ["ab[cd]ef", ["ab", "*cd", "ef"]],
  ["[cd][]", ["*cd", "*"]],
  ["ab[cd", ["ab", "cd"]],
  ["a]b[c]d]", ["a]b", "*c", "d]"]],
])("cuts %j into plain and matched runs", (text, expected) => {
  // Brackets stand for the control characters to keep the cases readable; expected texts are
  // converted too, since stray marks stay in them.
  const marked = (plain: string) => plain.replaceAll("[", "\u0001").replaceAll("]", "\u0002");
  const runs = splitMarked(marked(text)).map((run) => (run.match ? "*" : "") + run.text);
  expect(runs).toEqual(expected.map(marked));
});
