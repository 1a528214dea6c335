/*
 * Pins down where the call's floating window comes to rest, with the numbers worked out by hand
 * for an upright, a sideways and a tiny area.
 */
import { expect, test } from "vitest";
import { firstWindowPlace, snapWindow } from "./windowPlace";

const PHONE = { width: 400, height: 800, top: 24, bottom: 16, left: 0, right: 0 };
const LYING = { width: 800, height: 400, top: 0, bottom: 0, left: 48, right: 48 };
/**
 * The right-hand limit comes to 110 - 12 - 100 = -2, less than the left one of 12, so both sides
 * collapse to 12.
 */
const TINY = { width: 110, height: 100, top: 24, bottom: 0, left: 0, right: 0 };

// In the very middle, 150 + 50 = 200 is not less than half of 400: a tie goes to the right.
test.each([
  ["on the near side", PHONE, [100, 300], [0, 0], [12, 300]],
  ["in the very middle", PHONE, [150, 300], [0, 0], [288, 300]],
  ["with a flick to the other side", PHONE, [100, 300], [500, 0], [288, 300]],
  ["with a flick beyond the foot", PHONE, [300, 700], [0, 1000], [288, 632]],
  ["above the top", PHONE, [300, -50], [0, 0], [288, 36]],
  ["beside a notch", LYING, [20, 100], [0, 0], [60, 100]],
  ["where it hardly fits", TINY, [90, 90], [0, 0], [12, 36]],
])("a call's window let go %s rests at a side, in sight", (_, area, [x, y], [vx, vy], [restX, restY]) => {
  expect(snapWindow({ x: x!, y: y! }, { x: vx!, y: vy! }, area)).toEqual({ x: restX, y: restY });
});

test("it first shows at the right, below the header and the way back to the call", () => {
  expect(firstWindowPlace(PHONE)).toEqual({ x: 288, y: 144 });
});
