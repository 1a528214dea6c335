import { expect, test } from "vitest";
import { PollContent } from "../model/content";
import { EMPTY_FORM, type PollForm, pollFrom, problemOf } from "./pollForm";

const NOW = Date.UTC(2027, 0, 1);

test("a poll has the filled options alone, in their order", () => {
  const poll = pollFrom(filled({ ending: "day", hidesNames: true, picksSeveral: true }), NOW);
  expect(poll).toEqual({
    type: "poll",
    question: "Lunch?",
    options: [
      { id: "a", text: "Pizza" },
      { id: "b", text: "Tacos" },
    ],
    multiple: true,
    closesAt: "2027-01-02T00:00:00.000Z",
    anonymous: true,
  });
  expect(PollContent.parse(poll)).toEqual(poll);
});

test("a quiz takes one answer, which is named by its place in the poll", () => {
  const quiz = pollFrom(filled({ isQuiz: true, answerKey: 5, picksSeveral: true }), NOW);
  expect(quiz).toMatchObject({ multiple: false, answer: "b" });
  expect(pollFrom(filled({ answerKey: 5 }), NOW)).not.toHaveProperty("answer");
});

test.each<[string, Partial<PollForm>, string | null]>([
  ["without a question", { question: "  " }, null],
  ["with one option", { options: [{ key: 1, text: "Pizza" }] }, null],
  ["with the same option twice", { options: [option(1, " pizza "), option(2, "Pizza")] }, "repeated"],
  ["that is a quiz without an answer", { isQuiz: true }, "unanswered"],
  ["that is a quiz with an empty answer", { isQuiz: true, answerKey: 2 }, "unanswered"],
])("a poll %s can't be sent", (_, changes, problem) => {
  expect(pollFrom(filled(changes), NOW)).toBeNull();
  expect(problemOf(filled(changes))).toBe(problem);
});

function filled(changes: Partial<PollForm>): PollForm {
  const options = [option(1, "Pizza "), option(2, " "), option(5, "Tacos")];
  return { ...EMPTY_FORM, question: " Lunch? ", options, ...changes };
}

function option(key: number, text: string) {
  return { key, text };
}
