/*
 * Covers what counts as a reaction, how stored lists of emoji are mended, and how the reactions to
 * a message are grouped and labelled. Votes ("poll:") and answers ("rsvp:") come in the same field
 * as emoji, so several cases check that they are kept out.
 */
import { expect, test } from "vitest";
import {
  DEFAULT_QUICK_REACTIONS,
  groupReactions,
  isReactionEmoji,
  newestPerPerson,
  quickReactionsFrom,
  reactionLabel,
  recentEmojiFrom,
  withQuickReaction,
} from "./reactionRules";

const SIX = ["1", "2", "3", "4", "5", "6"];

test("votes, answers and texts with blanks are no reactions", () => {
  const refused = ["", "a".repeat(33), "👍 ", "a\u00a0b", "poll:", "rsvp:going", 7, null];
  expect(refused.filter(isReactionEmoji)).toEqual([]);
  // Sixteen of these emoji have a string length of 32, two units each; the 33 letters above are
  // refused.
  expect(["ok", "😀".repeat(16)].every(isReactionEmoji)).toBe(true);
});

// The vote is dropped first, which leaves a valid six. Five different ones or seven give the
// defaults.
test.each([
  [[...SIX, "poll:1"], SIX],
  [[...SIX.slice(1), "2"], DEFAULT_QUICK_REACTIONS],
  [[...SIX, "7"], DEFAULT_QUICK_REACTIONS],
  [undefined, DEFAULT_QUICK_REACTIONS],
])("stored quick reactions %j", (stored, quick) => {
  expect(quickReactionsFrom(stored)).toEqual(quick);
});

// An emoji that already has a place swaps with the one it replaces, so the six stay distinct.
// Place 6 is past the end and changes nothing.
test.each([
  [0, "7", ["7", "2", "3", "4", "5", "6"]],
  [0, "6", ["6", "2", "3", "4", "5", "1"]],
  [3, "4", SIX],
  [6, "7", SIX],
  [0, "poll:1", SIX],
])("place %i gets %s", (position, emoji, quick) => {
  expect(withQuickReaction(SIX, position, emoji)).toEqual(quick);
});

test("recent emoji are distinct and few", () => {
  const many = Array.from({ length: 30 }, (_, index) => `e${index}`);
  // The repeated "e0" counts once, and of the 30 different ones the first 24 stay.
  expect(recentEmojiFrom(["e0", ...many])).toEqual(many.slice(0, 24));
});

test("chips count people, not votes", () => {
  const reaction = (userId: string, emoji: string) => ({ userId, emoji });
  const rows = [reaction("bo", "👍"), reaction("me", "❤️"), reaction("me", "👍"), reaction("me", "poll:a")];
  const groups = groupReactions(rows, "me");
  expect(groups).toEqual([
    { emoji: "👍", count: 2, mine: true },
    { emoji: "❤️", count: 1, mine: true },
  ]);
  expect(groups.map(reactionLabel)).toEqual(["👍, 2 reactions, including yours", "❤️, your reaction"]);
  expect(reactionLabel({ emoji: "😂", count: 1, mine: false })).toBe("😂, 1 reaction");
});

test("only the newest answer of each person counts", () => {
  const row = (userId: string, emoji: string, createdAt: number) => ({ userId, emoji, createdAt });
  // Person "a" has two answers at time 5, of which the later row wins; the last row is older and
  // loses.
  const rows = [row("a", "1", 5), row("b", "2", 1), row("a", "3", 5), row("a", "4", 2)];
  expect(newestPerPerson(rows).map(({ emoji }) => emoji)).toEqual(["2", "3"]);
});
