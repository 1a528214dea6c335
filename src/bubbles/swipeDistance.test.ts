/*
 * Checks the row's offset where it follows the finger fully, with resistance, and not beyond its
 * limit.
 */
import { expect, test } from "vitest";
import { rowOffset } from "./swipeDistance";

// 100 gives 56 + 44 * 0.3 = 69.2, while 300 would give 129.2 and stops at 96.
test.each([
  [50, 50],
  [56, 56],
  [100, 69.2],
  [300, 96],
  [-100, -69.2],
])("After %i points of the finger the row is %f aside", (travel, offset) => {
  expect(rowOffset(travel)).toBeCloseTo(offset, 5);
});
