/*
 * Walks through more than a year in zones that change their clocks, and checks the day functions
 * against plain UTC dates. The zone is stubbed through `TZ` inside each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { addDays, daysBetween, isoDay, localDate } from "./days";

afterEach(() => vi.unstubAllEnvs());

// In São Paulo (2018) the clocks went forward at midnight: that day began at one.
test.each(["Europe/Madrid", "America/Sao_Paulo", "Pacific/Auckland"])(
  "every day has its place in %s",
  (zone) => {
    vi.stubEnv("TZ", zone);
    // Makes sure that the stubbed zone took effect and does change its clocks.
    expect(new Date(2018, 0, 1).getTimezoneOffset()).not.toBe(new Date(2018, 6, 1).getTimezoneOffset());

    const first = "2018-01-01";
    let day = first;
    for (let count = 0; count < 366; count++) {
      // In UTC no day is shorter than another.
      expect(day).toBe(new Date(Date.UTC(2018, 0, 1 + count)).toISOString().slice(0, 10));
      // The way back is added to `count` because `-count` would be -0 in the first round.
      expect([daysBetween(first, day), daysBetween(day, first) + count]).toEqual([count, 0]);
      expect([addDays(first, count), addDays(day, -count), isoDay(localDate(day))]).toEqual([
        day,
        first,
        day,
      ]);
      day = addDays(day, 1);
    }
  },
);

test("a day is the phone's own, also when UTC is a day ahead", () => {
  vi.stubEnv("TZ", "America/New_York");
  // New York is five hours behind UTC here: 02:00 is still 21:00 of the day before, and 05:00 is
  // midnight.
  expect(isoDay(new Date("2025-03-01T02:00:00Z"))).toBe("2025-02-28");
  expect(isoDay(new Date("2025-03-01T05:00:00Z"))).toBe("2025-03-01");
});
