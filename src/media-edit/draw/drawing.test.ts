/*
 * Pins down the rounding of paths, the order of undo and the size of a drawing, with plain values
 * and no rendering.
 */
import { expect, test } from "vitest";
import { type Drawing, drawnSize, pathOf, undoLast } from "./drawing";

test("a path is short, and a tap leaves a dot", () => {
  // 20.06 rounds to 20.1, and the lone point gets a partner 0.1 further right, so that there is a
  // line to draw.
  expect(pathOf([{ x: 10.04, y: 20.06 }])).toBe("M10 20.1 L10.1 20.1");
  expect(
    pathOf([
      { x: 0, y: 12.5 },
      { x: 3.333, y: -1 },
      { x: 7, y: 8 },
    ]),
  ).toBe("M0 12.5 L3.3 -1 L7 8");
});

test("undo takes back what was made last, whichever kind it is", () => {
  const sticker = { id: 1, kind: "emoji", value: "🌸", color: "#FFFFFF", x: 0.5, y: 0.5 } as const;
  const stroke = { id: 2, color: "#FFFFFF", width: 1, points: [] };
  // Undo goes by id, so sticker 3 leaves first, then stroke 2, then sticker 1. The fifth entry
  // shows that undoing an empty drawing changes nothing.
  const steps: Drawing[] = [{ strokes: [stroke], stickers: [sticker, { ...sticker, id: 3 }] }];
  while (steps.length < 5) steps.push(undoLast(steps.at(-1)!));
  expect(steps.map(({ strokes, stickers }) => [strokes.length, stickers.length])).toEqual([
    [1, 2],
    [1, 1],
    [0, 1],
    [0, 0],
    [0, 0],
  ]);
});

test.each([
  [3000, 1000, 2048, 683],
  [1000, 800, 1000, 800],
])("a drawing on %i × %i pixels has %i × %i", (width, height, drawnWidth, drawnHeight) => {
  // 2048 / 3000 × 1000 is 682.67, hence 683. The second photo is under the limit and keeps its
  // size.
  expect(drawnSize(width, height, 2048)).toEqual({ width: drawnWidth, height: drawnHeight });
});
