/*
 * Checks how a text is cut into blocks and runs, and which texts count as plain. The expected
 * values are compact strings written by drawn.
 */
import { expect, test } from "vitest";
import { formatRich, isPlainText, isSurelyPlain } from "./formatRich";

const ben = { userId: "u2", name: "Ben Lee" };

/**
 * Turns each block into its type and prefix, followed by its runs as words and marks joined by
 * "|". Marks come from whichever keys a run has left over, so a style that was not expected makes
 * the comparison fail too.
 */
function drawn(text: string) {
  return formatRich(text, [ben]).map(({ type, prefix, runs }) => [
    type + (prefix ?? ""),
    ...runs.map(({ start, end, text: words, spoiler, mention, url, ...styles }) => {
      expect(words).toBe(text.slice(start, end));
      const marks = [...Object.keys(styles), ...(spoiler === undefined ? [] : [`spoiler${spoiler}`])];
      if (url) marks.push(`to ${url}`);
      if (mention) marks.push(mention.userId);
      return [words, ...marks].join("|");
    }),
  ]);
}

test.each([
  [
    "see *https://a.example/x* now",
    [["text", "see ", "https://a.example/x|bold|to https://a.example/x", " now"]],
  ],
  [
    "||look @Ben Lee www.b.example|| _ok_",
    [
      [
        "text",
        "look |spoiler0",
        "@Ben Lee|spoiler0|u2",
        " |spoiler0",
        "www.b.example|spoiler0|to www.b.example",
        " ",
        "ok|italic",
      ],
    ],
  ],
  ["`@Ben Lee https://a.example`", [["text", "@Ben Lee https://a.example|code"]]],
  ["www.a*", [["text", "www.a*"]]],
  ["> hi\n- one\n02. two\n", [["quote", "hi"], ["bullet- ", "one"], ["numbered02. ", "two"], ["text"]]],
])("%s", (text, blocks) => {
  expect(drawn(text)).toEqual(blocks);
});

test.each([
  ["two lines\nand 2 * 3 * 4", true],
  ["> quoted", false],
  ["for\n- one", false],
  ["for\n12. twelve", false],
  ["to WWW.a.example", false],
  ["to HTTP://a.example", false],
  ["a ||secret||", false],
  ["hello @Ben Lee", false],
  ["", true],
])("%j can be drawn as it is: %s", (text, isPlain) => {
  // The quick look may err in one direction only: "2 * 3 * 4" is plain, yet its stars make
  // isSurelyPlain answer false. What must not happen is a true for a text that needs formatting.
  expect(isPlainText(formatRich(text, [ben]))).toBe(isPlain);
  if (!isPlain) expect(isSurelyPlain(text)).toBe(false);
});
