/*
 * Checks how limits are lowered and, by feeding each result and memo into the next call, how they
 * are restored.
 */
import { expect, test } from "vitest";
import { type EncodingLimits, lighterEncodings, reconcileEncodings } from "./lighterVideo";

const layer = (scale: number | null, bitrate: number | null = null, frames: number | null = null) =>
  ({ scaleResolutionDownBy: scale, maxBitrate: bitrate, maxFramerate: frames }) satisfies EncodingLimits;

test("the sharpest picture loses most", () => {
  // Scales 4, 2 and 1 rank third, second and first, so the caps are 100,000, 250,000 and 500,000.
  // Scale 1 is raised to 2, and 10 frames stay, being under 15.
  expect(lighterEncodings([layer(4, 2e6, 30), layer(2, 2e6), layer(1, 2e6, 10)])).toEqual([
    layer(4, 100_000, 15),
    layer(2, 250_000, 15),
    layer(2, 500_000, 10),
  ]);
  expect(lighterEncodings([layer(null, 300_000)])).toEqual([layer(2, 300_000, 15)]);
});

test("what was changed here is taken back, and nothing else", () => {
  const first = [layer(1, 2e6, 30)];
  const light = reconcileEncodings(first, null, true);
  expect(reconcileEncodings(light.next!, light.memo, true).next).toBeNull();
  expect(reconcileEncodings(light.next!, light.memo, false)).toEqual({ next: first, memo: null });

  // Another camera came meanwhile.
  const second = [layer(1, 3e6, 24)];
  // Differs from what was applied, so it becomes the new original.
  const again = reconcileEncodings(second, light.memo, true);
  expect(reconcileEncodings(again.next!, again.memo, false).next).toEqual(second);
  expect(reconcileEncodings(second, light.memo, false).next).toBeNull();
});
