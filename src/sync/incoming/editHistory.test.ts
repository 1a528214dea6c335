import { expect, test } from "vitest";
import { canStillEdit, messageVersions, sameContent } from "./editHistory";

test.each([
  [{ text: "a", preview: { url: "u", title: "t" } }, { preview: { title: "t", url: "u" }, text: "a" }, true],
  [{ text: "a", caption: undefined }, { text: "a" }, true],
  [{ attachments: [1, 2] }, { attachments: [2, 1] }, false],
])("contents are compared by what they say: %j and %j", (a, b, expected) => {
  expect(sameContent(a, b)).toBe(expected);
});

test("a message can be edited for a day after the service, or before that the phone, dated it", () => {
  const day = 24 * 60 * 60 * 1000;
  for (const message of [
    { serverTs: 1000, clientTs: 5 },
    { serverTs: null, clientTs: 1000 },
  ]) {
    expect([canStillEdit(message, day + 999), canStillEdit(message, day + 1000)]).toEqual([true, false]);
  }
});

test("the history lists the newest version first and tells whether the first is known", () => {
  const text = (words: string) => ({ type: "text", text: words });
  const message = { content: text("three"), editedAt: 30, serverTs: 10, clientTs: 9 };
  const stored = [
    { content: text("one"), editedAt: null },
    { content: text("two"), editedAt: 20 },
  ];
  expect(messageVersions(message, stored)).toEqual({
    versions: [
      { content: text("three"), at: 30, edited: true, current: true },
      { content: text("two"), at: 20, edited: true, current: false },
      { content: text("one"), at: 10, edited: false, current: false },
    ],
    complete: true,
  });
  expect(messageVersions(message, [])).toMatchObject({ versions: [{ current: true }], complete: false });
});
