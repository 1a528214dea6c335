/*
 * Covers how a game gets its outcome and label, and when a result stops being fresh.
 */
import { expect, test } from "vitest";
import { isFresh, outcomeLabel, outcomeOf } from "./gameRules";

const wheel = { type: "game", game: "wheel" } as const;

test("an outcome needs the service's time and an option", () => {
  // Without options a wheel still gets outcome 0, whose label is empty.
  expect([outcomeOf("id", null, wheel), outcomeOf("id", 1, wheel)]).toEqual([null, 0]);
  expect(outcomeLabel(wheel, 0, String)).toBe("");
  expect(
    outcomeLabel({ type: "game", game: "whopays", options: ["a", "b"] }, 1, (id) => `name of ${id}`),
  ).toBe("name of b");
  expect([
    outcomeLabel({ type: "game", game: "dice" }, 5, String),
    outcomeLabel({ type: "game", game: "coin" }, 1, String),
  ]).toEqual(["6", "Tails"]);
  // The limit itself is no longer fresh: 7999 ms is, 8000 ms is not.
  expect([isFresh(null, 0), isFresh(0, 7999), isFresh(0, 8000)]).toEqual([true, true, false]);
});
