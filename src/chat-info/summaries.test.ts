/*
 * Checks the wording for each distance between now and the end of a mute, with a fixed `NOW` so
 * that the day of the run does not matter.
 */
import { expect, test } from "vitest";
import { notificationSummary } from "./summaries";

const NOW = new Date(2027, 2, 10, 14, 0).getTime(); // a Wednesday
const at = (day: number, hour: number, minute = 0) => new Date(2027, 2, day, hour, minute).getTime();
/**
 * 87,600 hours are 3,650 days, well past the five years from which a mute counts as endless.
 */
const TEN_YEARS_MS = 87_600 * 3_600_000;

test.each([
  ["all", null, "All messages"],
  ["none", at(10, 18, 30), "Nothing · until 06:30 PM"],
  ["mentions", at(11, 9), "Mentions and replies · until Thursday 09:00 AM"],
  ["mentions", at(13, 14), "Mentions and replies · until Saturday 02:00 PM"],
  // A week ahead, the weekday's name could be taken for today.
  ["none", at(17, 13), "Nothing · until Mar 17 01:00 PM"],
  ["mentions", NOW + TEN_YEARS_MS, "Mentions and replies · until you turn them back on"],
] as const)("a chat at level %s tells how long that lasts", (level, until, expected) => {
  expect(notificationSummary({ level, until }, NOW)).toBe(expected);
});
