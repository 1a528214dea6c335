/*
 * Pins down the numbers by which a call is laid out: the columns and rows of the grid, and the
 * size of the controls for the room they share.
 */
import { expect, test } from "vitest";
import { controlMetrics } from "../frame/controlMetrics";
import { gridColumns, rowsOf } from "./layoutRules";

test("a grid fills the window, upright and on its side", () => {
  const columns = (landscape: boolean) =>
    [0, 1, 2, 3, 6, 7, 8, 9, 12, 13].map((count) => gridColumns(count, landscape));
  expect(columns(false)).toEqual([1, 1, 1, 2, 2, 3, 3, 3, 3, 3]);
  // On its side, 8 people stand in two rows of 4, but 9 start a third row and need only 3 columns.
  // A count of 0 still gives 1.
  expect(columns(true)).toEqual([1, 1, 2, 3, 3, 4, 4, 3, 4, 5]);
  expect(rowsOf([1, 2, 3, 4, 5, 6, 7], 3)).toEqual([[1, 2, 3], [4, 5, 6], [7]]);
});

// The button is 4 points smaller than its cell in these cases, except where the cell is down to 33
// and the button stays at 36.
test.each([
  [6, 360, false, { cell: 60, button: 56, label: true }],
  [6, 312, false, { cell: 52, button: 48, label: true }],
  [6, 250, false, { cell: 41, button: 37, label: false }],
  [6, 200, true, { cell: 33, button: 36, label: false }], // fingers need that much, room or not
  [0, 300, false, { cell: 60, button: 56, label: true }],
])("%i controls share %i points (in a column: %s)", (count, length, vertical, metrics) => {
  expect(controlMetrics(count, length, vertical)).toEqual(metrics);
});
