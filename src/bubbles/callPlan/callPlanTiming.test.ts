/*
 * Checks the phase and the status line of a planned call together, at and around each limit. Each
 * row gives the time left, negative once the call has begun.
 */
import { expect, test } from "vitest";
import { callPlanPhase, callPlanStatus } from "./callPlanTiming";

const AT = Date.UTC(2027, 0, 1, 12);
const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

// Exactly 15 minutes is "soon" while one millisecond more is "upcoming". An hour less 20 seconds
// rounds to 60 minutes and so reads "1 h".
test.each([
  [53 * HOUR, "upcoming", "Starts in 2 days"],
  [24 * HOUR - 20 * SECOND, "upcoming", "Starts in 1 day"],
  [HOUR - 20 * SECOND, "upcoming", "Starts in 1 h"],
  [15 * MINUTE + 1, "upcoming", "Starts in 15 min"],
  [15 * MINUTE, "soon", "Starts in 15 min"],
  [61 * SECOND, "soon", "Starts in 1 min"],
  [30 * SECOND, "soon", "Starting now"],
  [0, "now", "Starting now"],
  [-90 * MINUTE, "now", "Started 1 h 30 min ago"],
  [1 - 4 * HOUR, "now", "Started 4 h ago"],
  [-4 * HOUR, "over", "Its time has passed · the link still works"],
])("%i ms before its time a planned call is %s: %s", (ms, phase, status) => {
  expect([callPlanPhase(AT, AT - ms), callPlanStatus(AT, AT - ms)]).toEqual([phase, status]);
});
