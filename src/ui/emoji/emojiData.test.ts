import { expect, test } from "vitest";
import { findEmoji, plainEmoji, recentRecords, withRecentEmoji, withTone } from "./emojiData";

test.each([
  ["👍", "👍🏽"],
  ["✌️", "✌🏽"],
  ["🕵️‍♂️", "🕵🏽‍♂️"],
  ["👩‍⚕️", "👩🏽‍⚕️"],
])("%s takes a skin tone and loses it again", (plain, toned) => {
  expect(withTone(plain, "🏽")).toBe(toned);
  expect(plainEmoji(toned)).toBe(plain);
});

test("Recent emoji hold each one once, in the tone used last", () => {
  expect(withRecentEmoji(["🔥", "👍", "😂"], "👍🏿")).toEqual(["👍🏿", "🔥", "😂"]);
  expect(recentRecords(["👍🏿", "👍", "own"]).map(({ emoji, name }) => `${emoji} ${name}`)).toEqual([
    "👍🏿 thumbs up",
    "own own",
  ]);
});

test("Emoji are found by name and by what they stand for", () => {
  expect(findEmoji("thumbs").map(({ emoji }) => emoji)).toEqual(["👍", "👎"]);
  expect(findEmoji(" ")).toEqual([]);
});
