/*
 * Pins down the arithmetic of photo edits: turning, touching and dragging the frame, then cutting
 * and scaling. Frames are fractions of the turned picture, and pixel sizes come in only where a
 * ratio, a cut or a scaled size is worked out. The expected values are worked out by hand, so a
 * changed limit or rounding shows up as a changed number. Frames that come out of a drag are
 * compared with some tolerance, cuts in whole pixels exactly.
 */
import { describe, expect, test } from "vitest";
import {
  type CropHandle,
  type CropRect,
  centredCrop,
  cropPixels,
  dragCrop,
  FULL_CROP,
  fitWithin,
  handleAt,
  isEdited,
  isFullCrop,
  NO_EDIT,
  squareRatio,
  turnClockwise,
} from "./photoEdit";

const rect = (x: number, y: number, w: number, h: number): CropRect => ({ x, y, w, h });

test("a photo turned four times is as it was, with the same part chosen on the way", () => {
  // The left half becomes the top half: x = 1 - 0 - 1 = 0, y = 0, and width and height change
  // places. Halves are exact in binary, so four turns can be compared without tolerance.
  const leftHalf = { rotation: 0, crop: rect(0, 0, 0.5, 1) };
  const turned = turnClockwise(leftHalf);
  expect(turned).toEqual({ rotation: 90, crop: rect(0, 0, 1, 0.5) });
  expect(turnClockwise(turnClockwise(turnClockwise(turned)))).toEqual(leftHalf);
  expect(isEdited(NO_EDIT)).toBe(false);
  expect(isEdited({ rotation: 0, crop: { ...FULL_CROP } })).toBe(false);
  expect(isEdited(turnClockwise(NO_EDIT))).toBe(true);
  // Both limits are strict: 0.0009 and 0.9995 still count as the whole picture, while an x of
  // exactly 0.001 does not.
  expect([isFullCrop(rect(0.0009, 0, 0.9995, 1)), isFullCrop(rect(0.001, 0, 1, 1))]).toEqual([true, false]);
});

test.each<[string, CropRect, number, number, CropHandle | null]>([
  ["the nearer of two corners in reach", rect(0.4, 0.4, 0.1, 0.1), 0.49, 0.41, "tr"],
  ["a corner at the very end of the reach", FULL_CROP, 0.2, 0, "tl"],
  ["the whole frame, from within", FULL_CROP, 0.5, 0.5, "move"],
  ["the whole frame, from its edge", rect(0.2, 0.2, 0.7, 0.7), 0.2, 0.55, "move"],
  ["nothing", rect(0.3, 0.3, 0.3, 0.3), 0.9, 0.9, null],
])("a touch takes %s", (_what, crop, x, y, handle) => {
  // The reach is 0.2 on each axis. In the first row "tr" wins with 0.05² + 0.05² = 0.005 against
  // 0.45² + 0.05² = 0.205 for "tl". In the second the distance is exactly 1, which still counts.
  expect(handleAt(crop, x, y, { x: 0.2, y: 0.2 })).toBe(handle);
});

describe("dragging the frame", () => {
  test.each<[CropRect, CropHandle, number, number, CropRect]>([
    [FULL_CROP, "tl", 0.95, 0.95, rect(0.9, 0.9, 0.1, 0.1)],
    [FULL_CROP, "br", 0.5, 0.5, FULL_CROP],
    [FULL_CROP, "br", -0.3, -0.1, rect(0, 0, 0.7, 0.9)],
    [rect(0.2, 0.2, 0.5, 0.5), "move", 0.6, -0.4, rect(0.5, 0, 0.5, 0.5)],
  ])("%o by %s", (crop, handle, dx, dy, moved) => {
    // In the first row the width would shrink to 0.05 and is held at 0.1, while the right and
    // bottom edges stay at 1. A move keeps the size and stops at the border: x = 0.8 becomes 0.5,
    // y = -0.2 becomes 0.
    expectNear(dragCrop(crop, handle, dx, dy), moved);
  });

  test("a square one stays square in pixels and within the picture", () => {
    // The ratio is 3000 / 4000 = 0.75, so the centred frame is 0.75 wide, 1 high and starts at x =
    // 0.125, which is pixel 500.
    const ratio = squareRatio(4000, 3000);
    const square = centredCrop(ratio);
    expect(cropPixels(square, 4000, 3000)).toEqual({ originX: 500, originY: 0, width: 3000, height: 3000 });
    expectNear(dragCrop(square, "br", -0.2, -0.05, ratio), rect(0.125, 0, 0.55, 0.55 / 0.75));
    for (const handle of ["tl", "tr", "bl", "br"] as const) {
      // The pairs let either axis lead: with 0.3 and -0.9 the height does, since 0.3 < 0.9 × 0.75,
      // and with 1 and 1 the width does.
      for (const [dx, dy] of [
        [1, 1],
        [-1, 1],
        [0.3, -0.9],
        [-0.01, 0.02],
      ]) {
        const { x, y, w, h } = dragCrop(square, handle, dx, dy, ratio);
        expect(w / h).toBeCloseTo(ratio);
        // The least distance to the four borders; a rounding error may push it a hair below zero.
        expect(Math.min(x, y, 1 - x - w, 1 - y - h)).toBeGreaterThan(-1e-9);
      }
    }
  });
});

test("a cut is never empty and never leaves the picture", () => {
  // 500.5 rounds up to 501 for the origin and for the width, so the width has to give way: 1001 -
  // 501 = 500.
  expect(cropPixels(rect(0.5, 0, 0.5, 1), 1001, 10)).toEqual({
    originX: 501,
    originY: 0,
    width: 500,
    height: 10,
  });
  // The origin rounds to 3, one past the last pixel, and is held at 2; the width rounds to 0 and
  // is raised to 1.
  expect(cropPixels(rect(0.999, 0.999, 0.0001, 0.0001), 3, 3)).toEqual({
    ...{ originX: 2, originY: 2, width: 1, height: 1 },
  });
  expect(cropPixels(FULL_CROP, 100, 100)).toBeNull();
});

test.each([
  [2048, 2048, null],
  [3000, 3000, { width: 2048 }],
  [1000, 3000, { height: 2048 }],
])("%i × %i within 2048", (width, height, size) => {
  expect(fitWithin(width, height, 2048)).toEqual(size);
});

function expectNear(crop: CropRect, wanted: CropRect) {
  for (const side of ["x", "y", "w", "h"] as const) expect(crop[side]).toBeCloseTo(wanted[side]);
}
