/*
 * Pins how a half-typed phrase is judged, which words are offered for its end, and how numbers are
 * taken out.
 */
import { expect, test } from "vitest";
import { normalizePhrase } from "../../crypto/recovery";
import { completeWord, readPhrase, withoutNumbers } from "./phraseEntry";

/**
 * Ends in a space, so what a row appends becomes the twelfth word.
 */
const eleven = "abandon ".repeat(11);
const strange = "“hallo” isn't one of the recovery words.";
const wrong = "These words don't make a valid phrase. Check the spelling and the order.";

test.each([
  ["", 0, false, null],
  [" \n ", 0, false, null],
  ["hallo", 1, false, null],
  ["Hallo ", 1, false, strange],
  ["hallo ab", 2, false, strange],
  [`${eleven}ab`, 12, false, null],
  [`${eleven}abandon`, 12, false, wrong],
  [`${eleven}hallo`, 12, false, strange],
  [`${eleven}about`, 12, true, null],
  [`  ${eleven.toUpperCase().replaceAll(" ", "\n ")}about `, 12, true, null],
  [`${eleven}about about`, 13, false, "A recovery phrase has 12 words."],
])("reads %j", (input, wordCount, isValid, hint) => {
  // Suggestions are left out of this match; the next test looks at them.
  expect(readPhrase(input)).toMatchObject({ wordCount, isValid, hint });
});

test("offers words for the one being typed", () => {
  expect(readPhrase("zoo AB").suggestions).toEqual(["abandon", "ability", "able", "about"]);
  expect(completeWord("zoo AB", "able")).toBe("zoo able ");
  // The space after "able" ends the word, so nothing is being typed.
  expect(readPhrase("zoo able ").suggestions).toEqual([]);
});

test.each(["1 zoo 2 able\n3 ", "1. zoo\n2. able\n3. ", "1zoo2able3", "(1) zoo, 2: able"])(
  "takes the numbers out of %j, pasted or typed",
  (input) => {
    // Each letter is added to text that has already been through the function, so it must also
    // cope with its own output.
    const typed = [...input].reduce((shown, letter) => withoutNumbers(shown + letter), "");
    expect([withoutNumbers(input), typed].map(normalizePhrase)).toEqual(["zoo able", "zoo able"]);
  },
);
