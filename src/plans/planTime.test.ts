/*
 * Checks phases, wording, date ranges and the limits of the banner against fixed days, so that the
 * real date plays no part.
 */
import { afterEach, describe, expect, test } from "vitest";
import { setLanguage } from "../foundation/i18n";
import { inBanner, planDates, planPhase, planWhen } from "./planTime";

// The language is shared by the whole module, and the date tests leave it at Spanish.
afterEach(() => setLanguage("en"));

const trip = { startsOn: "2025-06-10", endsOn: "2025-06-12" };
const dinner = { startsOn: "2025-06-10", endsOn: null };

// The last two rows are odd on purpose: a last day alone counts as undated, and a last day before
// the first makes the plan ended.
test.each([
  [trip, "2025-06-08", "upcoming", "in 2 days"],
  [trip, "2025-06-09", "upcoming", "tomorrow"],
  [trip, "2025-06-10", "ongoing", "Day 1 of 3"],
  [trip, "2025-06-12", "ongoing", "Day 3 of 3"],
  [trip, "2025-06-13", "ended", "ended yesterday"],
  [trip, "2025-06-15", "ended", "ended 3 days ago"],
  [dinner, "2025-06-10", "ongoing", "today"],
  [{ startsOn: null, endsOn: "2025-06-12" }, "2025-06-10", "undated", "no dates yet"],
  [{ startsOn: "2025-06-10", endsOn: "2025-06-08" }, "2025-06-10", "ended", "ended 2 days ago"],
])("%j on %s is %s", (plan, today, phase, words) => {
  expect([planPhase(plan, today), planWhen(plan, today)]).toEqual([phase, words]);
});

describe("dates", () => {
  // Today is in 2025, so a year appears only where the last day falls in another one.
  test.each([
    ["2025-10-03", null, "Oct 3", "3 oct"],
    ["2025-10-03", "2025-10-05", "Oct 3 – 5", "3 – 5 oct"],
    ["2025-10-30", "2025-11-02", "Oct 30 – Nov 2", "30 oct – 2 nov"],
    ["2027-10-03", "2027-10-05", "Oct 3 – 5, 2027", "3 – 5 oct 2027"],
    ["2025-12-30", "2026-01-02", "Dec 30 – Jan 2, 2026", "30 dic – 2 ene 2026"],
    [null, "2025-10-05", "", ""],
  ])("%s to %s", (startsOn, endsOn, english, spanish) => {
    const plan = { startsOn, endsOn };
    expect(planDates(plan, "2025-06-01")).toBe(english);
    setLanguage("es");
    expect(planDates(plan, "2025-06-01")).toBe(spanish);
  });
});

// Each pair holds the last value that still shows and the first that does not: 60 days ahead is
// August 9, two days back is June 8, and at exactly 14 days an undated plan is gone.
test("the banner shows what is near", () => {
  const day = 86_400_000;
  const shows = (startsOn: string | null, now = 0) =>
    inBanner({ startsOn, endsOn: null, createdAt: 0 }, "2025-06-10", now);
  expect([shows("2025-08-09"), shows("2025-08-10")]).toEqual([true, false]);
  expect([shows("2025-06-08"), shows("2025-06-07")]).toEqual([true, false]);
  expect([shows(null, 14 * day - 1), shows(null, 14 * day)]).toEqual([true, false]);
});
