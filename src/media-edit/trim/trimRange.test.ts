/*
 * Checks the limits of a trim range: the shortest part, the video's two ends and the tolerance for
 * an uncut video.
 */
import { expect, test } from "vitest";
import { clampRange, isWholeVideo } from "./trimRange";

// In the first case the end at 8000 less 1000 leaves 7000 as the latest start. At 800 ms the
// minimum shrinks to the whole length, so the start can only be 0.
test.each([
  ["the start stops a second before the end", { start: 9500, end: 8000 }, 10_000, "start", [7000, 8000]],
  ["the end stops a second after the start", { start: 3000, end: 100 }, 10_000, "end", [3000, 4000]],
  ["neither leaves the video", { start: -50, end: 8000 }, 10_000, "start", [0, 8000]],
  ["nor at its other end", { start: 0, end: 12_000 }, 10_000, "end", [0, 10_000]],
  ["a video of less than a second stays whole", { start: 300, end: 800 }, 800, "start", [0, 800]],
] as const)("%s", (_rule, range, duration, edge, [start, end]) => {
  expect(clampRange(range, duration, edge)).toEqual({ start, end });
});

test("a moment at either end is no cut", () => {
  // 100 and 9900 are both within 150 ms of their ends; 200 is not.
  expect(isWholeVideo({ start: 100, end: 9900 }, 10_000)).toBe(true);
  expect(isWholeVideo({ start: 200, end: 10_000 }, 10_000)).toBe(false);
});
