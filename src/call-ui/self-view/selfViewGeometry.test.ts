/*
 * Checks with plain numbers where the window may stand, how big it gets and where it goes when let
 * go, and how far a zoomed picture may be moved. The cases sit on the limits: ties, too little
 * room, and one point to either side of tucking.
 */
import { expect, test } from "vitest";
import { clampPan, focalPan, maxZoom } from "../stage/zoomGeometry";
import {
  cornerOrigin,
  fitEdge,
  nearestCorner,
  nearestSize,
  selfViewBounds,
  selfViewEdges,
  tuckSide,
  untuckCorner,
} from "./selfViewGeometry";

const BOUNDS = { left: 16, top: 100, right: 344, bottom: 600 };
const SIZE = { width: 100, height: 132 };

test("the window has room between header and controls, or at their side", () => {
  const around = {
    area: { left: 0, top: 0, right: 360, bottom: 800 },
    screen: { width: 360, height: 800 },
    insets: { left: 0, top: 24, right: 0, bottom: 16 },
    headerBottom: 120,
    controls: { left: 0, top: 650, right: 360, bottom: 800 },
    landscape: false,
    margin: 16,
  };
  // Top is the header's 120 plus 16, bottom the controls' 650 minus 16. Alone, the insets count:
  // 24 + 16 and 800 - 16 - 16.
  expect(selfViewBounds(around)).toEqual({ left: 16, top: 136, right: 344, bottom: 634 });
  const alone = { ...around, headerBottom: null, controls: null };
  expect(selfViewBounds(alone)).toEqual({ left: 16, top: 40, right: 344, bottom: 768 });
});

test("its three sizes suit the screen, and it shrinks where there is little room", () => {
  // 250 * 0.24 is 60 and is raised to 72; 800 * 0.3 is 240 and is cut to 220.
  expect([250, 360, 800].map(selfViewEdges)).toEqual([
    [72, 75, 105],
    [86, 108, 151],
    [192, 220, 220],
  ]);
  expect(fitEdge(151, { ...BOUNDS, bottom: 220 }, false)).toBe(90);
  // 40 high would allow only 30, so the floor of 48 wins.
  expect(fitEdge(151, { ...BOUNDS, bottom: 140 }, false)).toBe(48);
  expect(fitEdge(173, { left: 0, top: 0, right: 150, bottom: 300 }, true)).toBe(112);
  // 150 and 170 are equally near, and the earlier one stays.
  expect(nearestSize(160, [100, 150, 170])).toBe(1);
});

test("let go, it flies on to a corner, or over the edge", () => {
  const still = { x: 0, y: 0 };
  expect(nearestCorner({ x: 130, y: 200 }, still, BOUNDS, SIZE)).toBe("top-right"); // just on the middle line
  // The speed adds 0.18 seconds of way: the centre lands at 200 - 162 + 50 = 88 and 200 + 360 + 66
  // = 626.
  expect(nearestCorner({ x: 200, y: 200 }, { x: -900, y: 2000 }, BOUNDS, SIZE)).toBe("bottom-left");
  expect(cornerOrigin("bottom-right", BOUNDS, { width: 400, height: 600 })).toEqual({ x: 16, y: 100 });

  // 45 of 100 in sight is just enough to stay, 44 is not.
  expect(tuckSide(16 - 55, 0, BOUNDS, 100)).toBeNull();
  expect(tuckSide(16 - 56, 0, BOUNDS, 100)).toBe("left");
  expect(tuckSide(200, 1500, BOUNDS, 100)).toBe("right");
  expect(untuckCorner("right", 400, 132, BOUNDS)).toBe("bottom-right");
});

test("a zoomed picture keeps its place under the fingers, and never leaves an edge bare", () => {
  expect(maxZoom({ width: 393, height: 852 }, 3)).toBeCloseTo(2.304, 3);
  expect(maxZoom({ width: 360, height: 640 }, 1)).toBe(4);
  expect(focalPan(30, 120, 120, 400, 2, 2)).toBe(30);
  expect(focalPan(0, 300, 300, 400, 1, 2)).toBe(-100);
  expect([clampPan(500, 2, 400), clampPan(-500, 2, 400), clampPan(5, 1, 400)]).toEqual([200, -200, 0]);
});
