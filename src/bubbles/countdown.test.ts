/*
 * Checks the countdown's wording, the split of the time left, and the date line of cards in two
 * time zones.
 */
import { expect, test, vi } from "vitest";
import { countdownWords, timeLeft } from "./countdown";
import { whenText } from "./whenText";

// Half a second floors to 0 seconds but is not over yet, hence "in 0 s" and not "now".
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

// 90,061 seconds are 86,400 + 3,600 + 60 + 1; the remaining 500 ms are dropped.
test("the time left", () => {
  expect(timeLeft(90_061_500, 0)).toEqual({ days: 1, hours: 1, minutes: 1, seconds: 1, done: false });
  expect(timeLeft(0, 5000)).toEqual({ days: 0, hours: 0, minutes: 0, seconds: 0, done: true });
});

test.each([
  ["2027-03-07T17:00:00.000Z", "Sun, Mar 7 · 6:00 PM"],
  ["+275760-09-13T00:00:00.000Z", "Sat, Sep 13 · 12:00 AM"], // there is no later moment, nor a local time for it
  ["-271821-04-20T00:00:00.000Z", "Tue, Apr 20 · 12:00 AM"],
  ["soon", ""],
])("a card about %s says %j", (at, words) => {
  // Madrid comes last and stays set for the check after the loop, where 17:00 UTC reads 6:00 PM.
  for (const zone of ["America/New_York", "Europe/Madrid"]) {
    vi.stubEnv("TZ", zone);
    expect(() => whenText(Date.parse(at))).not.toThrow();
  }
  expect(whenText(Date.parse(at))).toBe(words);
});
