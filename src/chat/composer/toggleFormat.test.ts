/*
 * Checks toggleFormat and formatsAround with texts that carry their selection in square brackets.
 * read turns such a text into plain text and positions, and toggle writes the result back the same
 * way, so one string covers both the text and the selection.
 */
import { expect, test } from "vitest";
import { type FormatStyle, formatsAround, toggleFormat } from "./toggleFormat";

/** Square brackets mark the selection. */
function read(marked: string) {
  // The closing bracket's place counts the opening one too, hence the minus one: "a[]b" gives 1
  // and 1, an empty selection.
  const start = marked.indexOf("[");
  return { text: marked.replace(/[[\]]/g, ""), selection: { start, end: marked.indexOf("]") - 1 } };
}

function toggle(marked: string, style: FormatStyle): string | null {
  const { text, selection } = read(marked);
  const result = toggleFormat(text, selection, style);
  if (!result) return null;
  const { start, end } = result.selection;
  return `${result.text.slice(0, start)}[${result.text.slice(start, end)}]${result.text.slice(end)}`;
}

test.each<[string, FormatStyle, string | null]>([
  ["hello [wor]ld", "bold", "hello *[world]*"],
  ["say[ hi ]now", "italic", "say _[hi]_ now"],
  ["[   ]", "bold", null],
  ["a[]b", "bold", null],
  ["a *[b]* c", "bold", "a [b] c"],
  ["a [*b*] c", "bold", "a [b] c"],
  ["[**]", "bold", "*[**]*"],
  ["[ one\n\ntwo]", "strike", " [~one~\n\n~two~]"],
  ["[ ~one~\n\n~two~]", "strike", "[ one\n\ntwo]"],
  ["[~one~\ntwo]", "strike", "[~~one~~\n~two~]"],
  ["[one\ntwo]", "code", "[```one\ntwo```]"],
  ["[```one\ntwo```]", "code", "[one\ntwo]"],
  ["[`a`]", "code", "[a]"],
  ["[||||]", "spoiler", "||[||||]||"],
  ["||[a]||", "spoiler", "[a]"],
  ["[$&]", "bold", "*[$&]*"],
])("%j in %s gives %j", (marked, style, result) => expect(toggle(marked, style)).toBe(result));

// Only signs that touch the selection count: in the second case the underscore stands behind the
// star, so italic is missing. A fence ends and starts with a backtick, so it counts as code.
test.each([
  ["a *[b]* c", ["bold"]],
  ["_*[b]*_", ["bold"]],
  ["```[a\nb]```", ["code"]],
  ["*[]*", []],
])("the styles around %j are %j", (marked, styles) => {
  const { text, selection } = read(marked);
  expect(formatsAround(text, selection)).toEqual(styles);
});
