/*
 * Checks tones, recent emoji and search in English and Spanish against the keyboard's real emoji
 * data.
 */
import { expect, test } from "vitest";
import { setLanguage } from "../../foundation/i18n";
import { findEmoji, plainEmoji, recentRecords, withRecentEmoji, withTone } from "./emojiData";
import { emojiName, loadEmojiNames, spanishWords } from "./emojiNames";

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
  // The plain 👍 drops out because both share one untoned key, and the picked one goes to the
  // front.
  expect(withRecentEmoji(["🔥", "👍", "😂"], "👍🏿")).toEqual(["👍🏿", "🔥", "😂"]);
  // Of two tones of one emoji the first stored stays. What the keyboard does not know serves as
  // its own name.
  expect(recentRecords(["👍🏿", "👍", "own"]).map(({ emoji, name }) => `${emoji} ${name}`)).toEqual([
    "👍🏿 thumbs up",
    "own own",
  ]);
});

test("Emoji are found by name and by what they stand for, also in Spanish", async () => {
  expect(findEmoji("thumbs").map(({ emoji }) => emoji)).toEqual(["👍", "👎"]);
  expect(findEmoji(" ")).toEqual([]);
  setLanguage("es");
  // Loads nothing unless Spanish is already set, so `setLanguage` has to come first.
  await loadEmojiNames();
  expect(findEmoji("corazon rojo", spanishWords).map(emojiName)).toContain("corazón rojo");
  expect(findEmoji("thumbs", spanishWords).map(emojiName)).toEqual([
    "pulgar hacia arriba",
    "pulgar hacia abajo",
  ]);
  // The Spanish words stay in memory, but `emojiName` reads them only while Spanish is set.
  setLanguage("en");
  expect(findEmoji("thumbs up").map(emojiName)).toEqual(["thumbs up"]);
});
