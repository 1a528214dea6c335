/*
 * Pins down the wording of durations, of the time left and of the choices, above all at the edges
 * between units.
 */
import { expect, test } from "vitest";
import { EXPIRY_OPTIONS, formatExpiry, formatRemaining } from "./expiry";

test("durations are rounded, the time left never down", () => {
  const hour = 3600;
  expect([45, 90, 1.5 * hour, 36 * hour, 252 * hour].map(formatExpiry)).toEqual([
    "45 s",
    "2 min",
    "2 h",
    "2 days",
    "2 weeks",
  ]);
  // The unit is picked before rounding: 59,001 ms is below a minute and reads "60 s", not "1 min".
  const left = [-1, 59_001, 60_000, hour * 1000 + 1, 24 * hour * 1000].map((end) => formatRemaining(end, 0));
  expect(left).toEqual(["0 s", "60 s", "1 min", "2 h", "1 d"]);
});

test("the choices", () => {
  const labels = ["Off", "30 s", "5 min", "1 h", "8 h", "1 day", "1 week"];
  expect(EXPIRY_OPTIONS.map(({ label }) => label)).toEqual(labels);
});
