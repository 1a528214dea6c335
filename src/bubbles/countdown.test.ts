import { expect, test } from "vitest";
import { countdownWords, timeLeft } from "./countdown";

test.each([
  [49 * 3600, "in 2 days"],
  [25 * 3600, "in 1 day 1 h"],
  [90 * 60, "in 1 h 30 min"],
  [59, "in 59 s"],
  [0.5, "in 0 s"],
  [0, "now"],
])("%d s ahead reads %s", (seconds, words) => {
  expect(countdownWords(seconds * 1000, 0)).toBe(words);
});

test("the time left", () => {
  expect(timeLeft(90_061_500, 0)).toEqual({ days: 1, hours: 1, minutes: 1, seconds: 1, done: false });
  expect(timeLeft(0, 5000)).toEqual({ days: 0, hours: 0, minutes: 0, seconds: 0, done: true });
});
