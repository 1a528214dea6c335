import { msg } from "../foundation/i18n";
import type { PollContent } from "../model/content";
import { LIMITS } from "../model/limits";

const HOUR_MS = 3_600_000;

export const ENDINGS = [
  { id: "never", label: msg("Never"), afterMs: null },
  { id: "hour", label: msg("In 1 hour"), afterMs: HOUR_MS },
  { id: "day", label: msg("In 1 day"), afterMs: 24 * HOUR_MS },
  { id: "week", label: msg("In 1 week"), afterMs: 7 * 24 * HOUR_MS },
] as const;

/** What stands in the form for a new poll. */
export interface PollForm {
  question: string;
  /** Some may be empty: those are left out. */
  options: readonly OptionField[];
  /** Of the next option. Keys are never used again. */
  nextKey: number;
  isQuiz: boolean;
  /** The field with the right answer. */
  answerKey: number | null;
  picksSeveral: boolean;
  hidesNames: boolean;
  ending: (typeof ENDINGS)[number]["id"];
}

interface OptionField {
  key: number;
  text: string;
}

export const EMPTY_FORM: PollForm = {
  question: "",
  options: [
    { key: 1, text: "" },
    { key: 2, text: "" },
  ],
  nextKey: 3,
  isQuiz: false,
  answerKey: null,
  picksSeveral: false,
  hidesNames: false,
  ending: "never",
};

/** Null while something is missing. */
export function pollFrom(form: PollForm, now: number): PollContent | null {
  const question = wordsOf(form.question, LIMITS.MAX_POLL_QUESTION_CHARS);
  const filled = filledIn(form);
  if (!question || filled.length < LIMITS.MIN_POLL_OPTIONS || problemOf(form)) return null;

  const afterMs = ENDINGS.find(({ id }) => id === form.ending)?.afterMs;
  const answer = filled.findIndex(({ key }) => key === form.answerKey);
  return {
    type: "poll",
    question,
    options: filled.map(({ text }, place) => ({
      id: idAt(place),
      text: wordsOf(text, LIMITS.MAX_POLL_OPTION_CHARS),
    })),
    multiple: form.picksSeveral && !form.isQuiz,
    ...(afterMs && { closesAt: new Date(now + afterMs).toISOString() }),
    ...(form.hidesNames && { anonymous: true }),
    ...(form.isQuiz && { answer: idAt(answer) }),
  };
}

/** What the person should know about the options. */
export function problemOf(form: PollForm): "repeated" | "unanswered" | null {
  const filled = filledIn(form);
  const texts = filled.map(({ text }) => text.trim().toLowerCase());
  if (new Set(texts).size < texts.length) return "repeated";
  return form.isQuiz && !filled.some(({ key }) => key === form.answerKey) ? "unanswered" : null;
}

function filledIn({ options }: PollForm): OptionField[] {
  return options.filter(({ text }) => text.trim() !== "");
}

export function wordsOf(text: string, mostChars: number): string {
  return text.trim().slice(0, mostChars);
}

/** "a" for the first. */
function idAt(place: number): string {
  return "abcdefghij".charAt(place);
}
