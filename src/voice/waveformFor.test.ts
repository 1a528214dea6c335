/*
 * Pins the bars made from a file's id and the lengths that count as playable.
 */
import { expect, test } from "vitest";
import { playableSeconds } from "./playableSeconds";
import { waveformFor } from "./waveformFor";

test("a file without a waveform has always the same bars", () => {
  expect(waveformFor("abc", 6)).toEqual([0.85, 0.65, 0.83, 0.93, 0.64, 0.68]);
  // Even an empty id gets the default number of bars.
  expect(waveformFor("")).toHaveLength(28);
});

test("lengths that nobody can have spoken count as unknown", () => {
  // 1e300 is longer than a day, and "1500" is no number.
  const lengths = [1500, 0, -1, Number.NaN, Number.POSITIVE_INFINITY, 1e300, "1500", undefined];
  expect(lengths.map(playableSeconds)).toEqual([1.5, 0, 0, 0, 0, 0, 0, 0]);
});
