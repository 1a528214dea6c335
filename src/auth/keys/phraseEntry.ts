import {
  isPhraseWord,
  isRecoveryPhrase,
  normalizePhrase,
  PHRASE_WORDS,
  phraseWordsStartingWith,
} from "../../crypto/recovery";
import { t } from "../../foundation/i18n";

export interface PhraseEntry {
  wordCount: number;
  /** For the word being typed. */
  suggestions: string[];
  isValid: boolean;
  /** What is wrong so far, once it can no longer come right by typing on. */
  hint: string | null;
}

/** What the text typed so far amounts to. */
export function readPhrase(input: string): PhraseEntry {
  const phrase = normalizePhrase(input);
  const words = phrase ? phrase.split(" ") : [];
  const isTyping = /\S$/.test(input);
  const suggestions = isTyping ? phraseWordsStartingWith(words[words.length - 1]) : [];
  // Once all are there, only what begins another word can still come right.
  const mayGrow = isTyping && (words.length < PHRASE_WORDS || suggestions.length > 0);
  const finished = mayGrow ? words.slice(0, -1) : words;
  const strange = finished.find((word) => !isPhraseWord(word));
  const isValid = isRecoveryPhrase(input);
  return {
    wordCount: words.length,
    suggestions,
    isValid,
    hint: hintFor({ strange, wordCount: words.length, isValid, mayGoOn: suggestions.length > 1 }),
  };
}

/** The app shows each word with its number, and so people write them down: "1 zoo", "1. zoo" or "1: zoo". */
export function withoutNumbers(input: string): string {
  return input.replace(/\s*[^\p{L}\s]+\s*/gu, " ").trimStart();
}

/** The word being typed gives way to the chosen one. */
export function completeWord(input: string, word: string): string {
  return `${input.replace(/\S+$/, "")}${word} `;
}

interface Findings {
  strange: string | undefined;
  wordCount: number;
  isValid: boolean;
  /** The last word is also the beginning of others. */
  mayGoOn: boolean;
}

function hintFor({ strange, wordCount, isValid, mayGoOn }: Findings): string | null {
  if (strange) return t("“{unknown}” isn't one of the recovery words.", { unknown: strange });
  if (wordCount > PHRASE_WORDS) return t("A recovery phrase has 12 words.");
  if (wordCount < PHRASE_WORDS || isValid || mayGoOn) return null;
  return t("These words don't make a valid phrase. Check the spelling and the order.");
}
