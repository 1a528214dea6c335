import type { Prefs } from "../../foundation/prefs";

type PhraseCheck = Prefs["phraseCheck"];

/** From one check to the next, by the checks passed in a row before it. */
export const PHRASE_CHECK_DAYS = [3, 7, 14, 30, 60, 90];
export const PHRASE_CHECK_SNOOZE_MS = 24 * 60 * 60 * 1000;

const DAY_MS = 24 * 60 * 60 * 1000;
const QUESTIONS = 3;
const CHOICES = 4;

export function firstPhraseCheck(now: number): PhraseCheck {
  return checkAfter(0, now);
}

export function nextPhraseCheck({ streak }: PhraseCheck, isPassed: boolean, now: number): PhraseCheck {
  return checkAfter(isPassed ? streak + 1 : 0, now);
}

/** Never while none is planned. */
export function phraseCheckDue({ after }: PhraseCheck, now: number): boolean {
  return after > 0 && now >= after;
}

export function daysToNextCheck({ streak }: Pick<PhraseCheck, "streak">): number {
  return PHRASE_CHECK_DAYS[Math.min(streak, PHRASE_CHECK_DAYS.length - 1)];
}

function checkAfter(streak: number, now: number): PhraseCheck {
  return { after: now + daysToNextCheck({ streak }) * DAY_MS, streak };
}

export interface PhraseQuestion {
  /** Of the word asked for, from 0. */
  position: number;
  choices: string[];
}

/** `pickWord` answers any recovery word, `random` a fraction below 1. */
export function phraseQuiz(
  words: string[],
  pickWord: () => string,
  random: () => number = Math.random,
): PhraseQuestion[] {
  const below = (limit: number) => Math.floor(random() * limit);
  const positions = new Set<number>();
  while (positions.size < Math.min(QUESTIONS, words.length)) positions.add(below(words.length));

  return [...positions]
    .sort((a, b) => a - b)
    .map((position) => {
      const choices = new Set([words[position]]);
      while (choices.size < CHOICES) {
        const decoy = pickWord();
        // Another word of the phrase would look right to somebody who got the order wrong.
        if (!words.includes(decoy)) choices.add(decoy);
      }
      return { position, choices: shuffled([...choices], below) };
    });
}

function shuffled(choices: string[], below: (limit: number) => number) {
  for (let last = choices.length - 1; last > 0; last--) {
    const other = below(last + 1);
    [choices[last], choices[other]] = [choices[other], choices[last]];
  }
  return choices;
}
