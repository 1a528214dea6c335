// node scripts/world.mjs: the outline of the world that maps show without a network, cut down from Natural Earth (public domain).
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./toolchain.mjs";

/** Parts of a degree: about one kilometre each. */
const PARTS = 100;
/** In square degrees. Smaller islands are left out. */
const LEAST_AREA = 0.3 * PARTS ** 2;

const source = join(root, "node_modules/world-atlas/countries-110m.json");
const { arcs, transform, objects } = JSON.parse(readFileSync(source, "utf8"));
const [scale, shift] = [transform.scale, transform.translate];

/** Each point is stored as its way from the one before. */
const lines = arcs.map((arc) => {
  const at = [0, 0];
  return arc.map((step) =>
    at.map((_, axis) => {
      at[axis] += step[axis];
      return Math.round((at[axis] * scale[axis] + shift[axis]) * PARTS);
    }),
  );
});
/** A negative number means the arc that its bits say, backwards. */
const lineOf = (arc) => (arc < 0 ? lines[~arc].toReversed() : lines[arc]);
const ringOf = (ring) =>
  closed(unwrapped(ring.flatMap((arc, place) => lineOf(arc).slice(place === 0 ? 0 : 1))));
const polygonsOf = ({ type, arcs: parts }) => (type === "Polygon" ? [parts] : parts);

const [land] = objects.land.geometries;
const areas = polygonsOf(land)
  .map((polygon) => polygon.map(ringOf))
  .filter(([outline]) => areaOf(outline) >= LEAST_AREA);

const uses = new Map();
for (const country of objects.countries.geometries) {
  for (const arc of polygonsOf(country).flat(2)) {
    const name = arc < 0 ? ~arc : arc;
    uses.set(name, (uses.get(name) ?? 0) + 1);
  }
}
const borders = [...uses].flatMap(([arc, count]) => (count > 1 ? [unwrapped(lines[arc])] : []));

const world = { land: areas.map((rings) => rings.map(textOf)), borders: borders.map(textOf) };
writeFileSync(join(root, "src/location/map/world.json"), `${JSON.stringify(world, null, 2)}\n`);

/** Where a line begins, then the way from each point to the next. */
function textOf(line) {
  const steps = line.map(([x, y], place) => {
    const [beforeX, beforeY] = line[place - 1] ?? [0, 0];
    return `${x - beforeX} ${y - beforeY}`;
  });
  return steps.join(" ");
}

/** What crosses the date line goes on beyond it: a jump to the other side would be drawn across the whole map. */
function unwrapped(line) {
  const [WORLD, HALF] = [360 * PARTS, 180 * PARTS];
  let turns = 0;
  return line.map(([x, y], place) => {
    const step = x - (line[place - 1]?.[0] ?? x);
    if (Math.abs(step) > HALF) turns -= Math.sign(step);
    return [x + turns * WORLD, y];
  });
}

/** Antarctica goes once around the world, and has its end at the pole. */
function closed(ring) {
  const [start, end] = [ring[0], ring.at(-1)];
  const SOUTH = -90 * PARTS;
  return start[0] === end[0] ? ring : [...ring, [end[0], SOUTH], [start[0], SOUTH], start];
}

function areaOf(ring) {
  const parts = ring.map(([x, y], place) => {
    const [nextX, nextY] = ring[(place + 1) % ring.length];
    return x * nextY - nextX * y;
  });
  return Math.abs(parts.reduce((sum, part) => sum + part, 0)) / 2;
}
