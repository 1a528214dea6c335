/*
 * Pins the voice rules at their edges: clamped levels, waveforms scaled to their peak, the
 * finger's thresholds and rounding clocks. Waveforms are shrunk and stretched by the same
 * grouping, so both directions are checked together.
 */
import { expect, test } from "vitest";
import {
  barsFor,
  compactWaveform,
  formatClock,
  levelFromDb,
  nextSpeed,
  slideIntent,
  waveformOf,
} from "./voiceValues";

test("metering becomes a level", () => {
  // -25 lies halfway between -50 and 0, hence 0.5; 3 would give 1.06 and is clamped.
  expect([-160, -50, -25, 0, 3, Number.NaN, undefined].map(levelFromDb)).toEqual([0, 0, 0.5, 1, 1, 0, 0]);
});

test.each([
  [
    [0.1, 0.2, 0.4],
    [0.25, 0.5, 1],
  ],
  [
    [0.01, 0.02, 0.049],
    [0, 0, 0],
  ],
  [[], []],
])("a recording of %j", (levels, waveform) => {
  expect(compactWaveform(levels)).toEqual(waveform);
});

test("long recordings keep every peak, short ones are stretched", () => {
  // 250 levels make 100 groups of two or three. The last spans 247 to 249, so the single peak
  // survives.
  const levels = Array.from({ length: 250 }, (_, index) => (index === 249 ? 1 : 0.1));
  expect(compactWaveform(levels)).toEqual([...Array(99).fill(0.1), 1]);
  const bars = barsFor([1, 2, 3, 4, 5, 6, 7, 8, 9, 10], 28);
  expect([1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map((value) => bars.filter((bar) => bar === value).length)).toEqual([
    3, 3, 3, 3, 2, 3, 3, 3, 3, 2,
  ]);
  expect(barsFor([], 3)).toEqual([0, 0, 0]);
});

test("a received waveform is taken whole or not at all", () => {
  const refused = [Array(101).fill(0), [], [0, 1.2], [0, "1"], undefined];
  expect(refused.map((waveform) => waveformOf({ waveform }))).toEqual(refused.map(() => undefined));
  expect(waveformOf({ waveform: [0, 1] })).toEqual([0, 1]);
});

// Up wins a tie, as at -120, -120. At -70, -64 the lock distance is reached, but left leads and is
// short of 110.
test.each([
  [-20, -64, "lock"],
  [-120, -50, "cancel"],
  [-120, -120, "lock"],
  [-70, -64, "hold"],
  [-109, 0, "hold"],
  [200, 0, "hold"],
  [0, 100, "hold"],
])("a finger at %i, %i means %s", (dx, dy, intent) => {
  expect(slideIntent(dx, dy)).toBe(intent);
});

test("speeds go round, clocks have no hours", () => {
  expect([1, 1.5, 2, 1.25].map(nextSpeed)).toEqual([1.5, 2, 1, 1]);
  expect([0, 59.5, -3, 4000].map(formatClock)).toEqual(["0:00", "1:00", "0:00", "66:40"]);
});
