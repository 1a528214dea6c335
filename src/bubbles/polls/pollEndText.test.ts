/*
 * Checks the wording around the limits between minutes, hours and a full date.
 */
import { expect, test } from "vitest";
import { pollEndText } from "./pollEndText";

// The last case prints a local time, which must not depend on the machine.
process.env.TZ = "Europe/Madrid";

/**
 * Months count from 0, so this is March 7; 17:00 UTC is 6 PM in Madrid.
 */
const END = Date.UTC(2027, 2, 7, 17);

test.each([
  [30, "Ends in 1 min"],
  [59 * 60, "Ends in 59 min"],
  [59.5 * 60, "Ends in 1 h"],
  [90 * 60, "Ends in 2 h"],
  [24 * 3600 - 30, "Ends Sun, Mar 7, 06:00 PM"],
])("%i s before its end a poll says: %s", (seconds, text) => {
  expect(pollEndText(END, END - 1000 * seconds)).toBe(text);
});
