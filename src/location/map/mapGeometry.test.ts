/*
 * Checks the map's arithmetic with places whose pixels or metres are easy to work out. Most
 * distances lie just on either side of a limit, so a changed comparison or clamp shows at once.
 */
import { expect, test } from "vitest";
import type { MapBounds } from "../../platform/mapContract";
import {
  boundsOf,
  foldAtMeetups,
  groupOverlapping,
  paddingWithin,
  spanMeters,
  spreadMeters,
  worldPoint,
  zoomToFit,
} from "./mapGeometry";

/** Along the equator, so many pixels from its start at zoom 0. */
const at = (id: string, pixels: number) => ({ id, lat: 0, lng: (pixels / 512) * 360 });
/**
 * Keeps the order of members, so "ab" also says that a leads.
 */
const names = (groups: { members: { id: string }[] }[]) =>
  groups.map(({ members }) => members.map(({ id }) => id).join(""));
const NONE = { top: 0, right: 0, bottom: 0, left: 0 };

// Latitudes are cut at 85.05, so 90 lands on the same finite point.
test("the world is a square, also at its poles", () => {
  expect(worldPoint(0, 0, 0)).toEqual({ x: 256, y: 256 });
  expect(worldPoint(90, 180, 1)).toEqual(worldPoint(85.05, 180, 1));
  expect(worldPoint(90, 180, 1).x).toBe(1024);
});

// The radius is 10 and must be undercut: 9 joins, 10 doesn't. In the row, c is 9 from b but 18
// from a, who leads.
test.each([
  ["near each other", [at("a", 0), at("b", 9)], [], ["ab"]],
  ["just out of reach", [at("a", 0), at("b", 10)], [], ["a", "b"]],
  ["in a row: only the distance to the lead counts", [at("a", 0), at("b", 9), at("c", 18)], [], ["ab", "c"]],
  ["around one that is pinned", [at("a", 0), at("b", 1), at("c", 2)], ["a"], ["a", "bc"]],
])("groups markers %s", (_, items, pinned, groups) => {
  expect(names(groupOverlapping(items, 0, 10, new Set(pinned)))).toEqual(groups);
});

// The 6 pixels between them become 12 at zoom 1, beyond the radius of 10.
test("a group breaks up when the map comes nearer", () => {
  const items = [at("a", 0), at("b", 6)];
  expect([0, 1].map((zoom) => groupOverlapping(items, zoom, 10).length)).toEqual([1, 2]);
});

// The height of 5000 leaves the width to decide. Half the world is 256 pixels at zoom 0, and 1024
// / 256 = 4 gives zoom 2. The others end at the limits 1 and 18.
test.each<[what: string, bounds: MapBounds, width: number, zoom: number]>([
  ["one place", [13, 52, 13, 52], 400, 18],
  ["the whole world on a small screen", [-180, -80, 180, 80], 400, 1],
  ["half the world on a wide one", [-90, 0, 90, 0], 1024, 2],
  ["half the world on hardly anything", [-90, 0, 90, 0], -100, 1],
])("fits %s", (_, bounds, width, zoom) => {
  expect(zoomToFit(bounds, width, 5000, NONE)).toBeCloseTo(zoom);
});

// On its side, 350 of 390 may be covered but 500 are wanted, so both shrink by 0.7. Upright, 1000
// shrink to 360, which leaves 40 pixels for 1.8 degrees, or 2.56 pixels at zoom 0.
test("panels that cover everything leave a little", () => {
  const onItsSide = paddingWithin(800, 390, { top: 190, right: 70, bottom: 310, left: 70 });
  expect(onItsSide).toEqual({ top: 133, right: 70, bottom: 217, left: 70 });
  const padding = paddingWithin(400, 800, { ...NONE, left: 500, right: 500 });
  expect(zoomToFit([-0.9, 0, 0.9, 0], 400, 800, padding)).toBeCloseTo(Math.log2(40 / 2.56));
});

test("measures places, and none", () => {
  expect([boundsOf([]), spreadMeters([]), spreadMeters([at("a", 0)])]).toEqual([null, 0, 0]);
  const [a, b] = [
    { lat: 1, lng: 2 },
    { lat: 3, lng: -4 },
  ];
  expect(boundsOf([a, b])).toEqual([-4, 1, 2, 3]);
  // The two places lie on the other diagonal of the box, hence the tolerance of 500 metres.
  expect(spreadMeters([a, b])).toBeCloseTo(spanMeters([-4, 1, 2, 3]), -3);
});

// "between" is 60 from the first and 10 from the second, yet goes to the first: the order of
// meetups counts, not the distance.
test("whoever is within 150 metres of a meetup stands there, at the first of several", () => {
  const meters = (id: string, north: number) => ({ id, lat: north / 111_195, lng: 0 });
  const { loose, at: standing } = foldAtMeetups(
    [meters("near", 149), meters("away", 152), meters("between", 60)],
    [meters("first", 0), meters("second", 70)],
  );
  expect(loose.map(({ id }) => id)).toEqual([]);
  expect([...standing].map(([id, people]) => [id, people.length])).toEqual([
    ["first", 2],
    ["second", 1],
  ]);
});
