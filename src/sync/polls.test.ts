/*
 * Tries the poll rules on small made-up polls: which votes count, when a poll is a quiz, and what
 * a late edit can still change.
 */
import { expect, test } from "vitest";
import { picksSeveral, pollEdited, quizAnswer, tallyPoll } from "./polls";

const vote = (userId: string, option: string, createdAt = 1) => ({
  userId,
  emoji: `poll:${option}`,
  createdAt,
});

test.each([
  ["each person's newest counts", false, null, { b: ["ana"], a: ["ben"] }],
  ["every one counts", true, null, { a: ["ana", "ben"], b: ["ana"] }],
  ["none after the end", true, 2, { a: ["ana", "ben"] }],
])("votes: %s", (_, countsAll, closesAt, expected) => {
  // Ana picks a at 1 and b at 3, Ben picks a at 2. Counting only the newest drops Ana's a; an end
  // at 2 drops her b but keeps Ben's vote, made at that very moment.
  const reactions = [vote("ana", "a"), vote("ana", "b", 3), vote("ben", "a", 2)];
  // Ana's 👍 is newer than her votes but must not replace them, and Cleo must not raise the total.
  const others = [
    { userId: "ana", emoji: "👍", createdAt: 9 },
    { userId: "cleo", emoji: "rsvp:going", createdAt: 1 },
  ];
  const tally = tallyPoll([...reactions, ...others], "ben", countsAll, closesAt);
  expect(Object.fromEntries(tally.voters)).toEqual(expected);
  expect([tally.total, [...tally.mine]]).toEqual([2, ["a"]]);
});

test("only a poll with a right answer among its options is a quiz", () => {
  const options = [{ id: "a", text: "A" }];
  const [quiz, poll] = ["a", "z"].map((answer) => ({ answer, options, multiple: true }));
  expect([quizAnswer(quiz!), picksSeveral(quiz!)]).toEqual(["a", false]);
  expect([quizAnswer(poll!), picksSeveral(poll!)]).toEqual([null, true]);
});

test("a late edit only brings the end forward", () => {
  const minutes = (count: number) => new Date(count * 60_000).toISOString();
  const options = ["a", "b"].map((id) => ({ id, text: id }));
  const poll = { type: "poll", question: "Old?", options, multiple: false, closesAt: minutes(60) };
  // Arrives at minute 20: the end moves from 60 to 30, but the question and the order of the
  // options stay.
  const edit = { ...poll, question: "New?", options: [...options].reverse(), closesAt: minutes(30) };
  const message = { content: poll, serverTs: 0, clientTs: 0 };
  expect(pollEdited(message, edit, 20 * 60_000)).toEqual({ ...poll, closesAt: minutes(30) });
  // Stored content that doesn't parse as a poll gives no rule to apply, so the edit comes back as
  // it is.
  expect(pollEdited({ ...message, content: { type: "poll" } }, edit, 0)).toBe(edit);
});
