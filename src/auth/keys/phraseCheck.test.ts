/*
 * Pins how far apart the recovery phrase checks lie, when one falls due, and what a quiz is made
 * of. Times go in as plain numbers, so no clock has to be faked, while the quiz runs on real
 * randomness and is repeated instead.
 */
import { expect, test } from "vitest";
import { randomPhraseWord } from "../../crypto/recovery";
import { firstPhraseCheck, nextPhraseCheck, phraseCheckDue, phraseQuiz } from "./phraseCheck";

const DAY_MS = 86_400_000;
const NOW = 1_000;

test("checks grow rarer with each one passed, and begin anew after a failure", () => {
  let check = firstPhraseCheck(NOW);
  const days = [(check.after - NOW) / DAY_MS];
  // Six passes take the streak from 0 to 6, where the last gap of 90 days repeats; the failure
  // puts it back to 0, which gives 3 days again.
  for (const isPassed of [true, true, true, true, true, true, false, true]) {
    check = nextPhraseCheck(check, isPassed, NOW);
    days.push((check.after - NOW) / DAY_MS);
  }
  expect(days).toEqual([3, 7, 14, 30, 60, 90, 90, 3, 7]);
});

test("a check is due from its time on, and never while none is planned", () => {
  const due = (after: number, now: number) => phraseCheckDue({ after, streak: 0 }, now);
  expect([due(0, NOW), due(NOW, NOW - 1), due(NOW, NOW)]).toEqual([false, false, true]);
});

test.each([
  ["zoo able about ability abandon absorb abstract absurd abuse access accident zoo".split(" "), 3],
  [["zoo", "able"], 2],
  [[], 0],
])("asks for words of %j", (words, questions) => {
  // Positions and decoys are random, so a single round could pass by luck.
  for (let round = 0; round < 50; round++) {
    const quiz = phraseQuiz(words, randomPhraseWord);
    const positions = quiz.map(({ position }) => position);
    expect(positions).toEqual([...new Set(positions)].sort((a, b) => a - b));
    expect(positions).toHaveLength(questions);
    for (const { position, choices } of quiz) {
      expect(new Set(choices).size).toBe(4);
      // The right word must be the only choice that comes from the phrase at all.
      expect(choices.filter((word) => words.includes(word))).toEqual([words[position]]);
    }
  }
});
