/*
 * Pins down that a phrase typed with capitals, line breaks and extra spaces still yields the same
 * entropy and backup key, that flawed texts are refused, and how words are looked up in the list.
 */
import { expect, test } from "vitest";
import { randomBytes, toB64 } from "./primitives";
import {
  entropyFromPhrase,
  isPhraseWord,
  isRecoveryPhrase,
  newRecoveryPhrase,
  normalizePhrase,
  phraseFromEntropy,
  phraseWordsStartingWith,
  recoveryKeyFrom,
} from "./recovery";

const PHRASE = "legal winner thank year wave sausage worth useful legal winner thank yellow";

test("a phrase, however it was typed, always gives the same key", () => {
  const typed = `  ${PHRASE.toUpperCase().replaceAll(" ", " \n ")} `;
  expect(entropyFromPhrase(typed)).toEqual(new Uint8Array(16).fill(0x7f));
  // Must never change: backups are sealed with it
  expect(toB64(recoveryKeyFrom(typed))).toBe("boS1WWD7TPgXXPCn5NKj8_-Znzcki4kl9aX8TlsPZgE");
  expect(phraseFromEntropy(entropyFromPhrase(PHRASE))).toBe(PHRASE);
  expect(isRecoveryPhrase(newRecoveryPhrase())).toBe(true);
});

// The last text has good words and a good checksum, since 32 bytes give 24 words, so it falls only
// to the count of 12.
test.each([
  ["only spaces", "  \n "],
  ["11 words", PHRASE.replace("legal ", "")],
  ["13 words", `${PHRASE} yellow`],
  ["a wrong checksum", PHRASE.replace("yellow", "year")],
  ["an unknown word", PHRASE.replace("yellow", "yellowish")],
  ["24 good words", phraseFromEntropy(randomBytes(32))],
])("%s is no recovery phrase", (_name, text) => {
  expect(isRecoveryPhrase(text)).toBe(false);
});

test("words are suggested in list order", () => {
  expect(phraseWordsStartingWith("ab")).toEqual(["abandon", "ability", "able", "about"]);
  // Only two words of the list start like this, so fewer than the default maximum of four come
  // back.
  expect(phraseWordsStartingWith(" ZO ")).toEqual(["zone", "zoo"]);
  expect(phraseWordsStartingWith(" ")).toEqual([]);
  expect(isPhraseWord(" Zoo ")).toBe(true);
  expect(normalizePhrase(" \n")).toBe("");
});
