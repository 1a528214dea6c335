/*
 * Checks which status shows, when one for today ends, and what the emoji field keeps.
 */
import { expect, test } from "vitest";
import { nextEmoji } from "../ui/emoji/emojiField";
import { statusExpiry, statusLine } from "./status";

// The clock stands at 1000: expiring at 1001 still shows, at exactly 1000 no longer.
test.each([
  [{ statusEmoji: "🎧", statusText: null, statusExpiresAt: null }, "🎧"],
  [{ statusEmoji: null, statusText: "At work", statusExpiresAt: 1001 }, "At work"],
  [{ statusEmoji: "💼", statusText: "At work", statusExpiresAt: 1000 }, null],
  [{ statusEmoji: "", statusText: "", statusExpiresAt: null }, null],
])("%j shows as %j", (user, line) => {
  expect(statusLine(user, 1000)).toBe(line);
});

test("a status for today ends with the day of this phone", () => {
  const late = new Date(2027, 4, 1, 23, 30).getTime();
  expect(statusExpiry("today", late)).toBe(new Date(2027, 4, 2).getTime() - 1);
});

const FAMILY = "👨‍👩‍👧‍👦"; // 11 units
const FLAG = "🏴󠁧󠁢󠁳󠁣󠁴󠁿"; // 14 units
// A newly typed emoji replaces the old one. Of several, 11 + 4 units are kept but 14 + 4 are not,
// and none is cut apart.
test.each([
  ["", "🎉", "🎉"],
  ["🎉", "🎉🌴", "🌴"],
  ["🎉", "", ""],
  ["🌴", `🌴${FAMILY}`, FAMILY],
  ["", `${FAMILY}👋🏽${FLAG}`, `${FAMILY}👋🏽`],
  ["", `${FLAG}🇪🇸`, FLAG],
])("the emoji field holds %j; typing makes it %j, which leaves %j", (before, typed, left) => {
  expect(nextEmoji(before, typed)).toBe(left);
});
