/*
 * Checks how items are grouped into months and rows, and when a heading carries its year.
 */
import { expect, test } from "vitest";
import { byMonth, monthOf } from "./byMonth";

/**
 * Months count from 1 here, unlike in `Date`. Noon keeps each item well inside its local day.
 */
const on = (year: number, month: number, day: number) => new Date(year, month - 1, day, 12).getTime();

test("a month has its heading and shares no row with another", () => {
  // Five days of May in rows of three give 3 and 2. The last of these has a place left, yet April
  // starts its own row.
  const days = [9, 8, 7, 6, 5].map((day) => ({ id: `m${day}`, at: on(2024, 5, day) }));
  const items = [...days, { id: "a2", at: on(2024, 4, 2) }, { id: "a1", at: on(2024, 4, 1) }];
  const entries = byMonth(items, 3, ({ id }) => id);
  expect(entries.map((entry) => ("month" in entry ? entry.month : entry.items.length))).toEqual([
    ...["May 2024", 3, 2],
    ...["April 2024", 2],
  ]);
  expect(new Set(entries.map(({ key }) => key)).size).toBe(entries.length);
});

test("only another year is named", () => {
  const now = on(2025, 1, 10);
  expect([monthOf(on(2025, 1, 2), now), monthOf(on(2024, 12, 31), now)]).toEqual([
    "January",
    "December 2024",
  ]);
});
