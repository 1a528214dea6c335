// Where the small window with one's own picture stands. The frames of a gesture ask too, on the thread that draws: so
// everything here is a worklet and only counts.

export interface Bounds {
  left: number;
  top: number;
  right: number;
  bottom: number;
}
export interface Size {
  width: number;
  height: number;
}
export interface Point {
  x: number;
  y: number;
}
export type Side = "left" | "right";
export type Corner = `${"top" | "bottom"}-${Side}`;

/** Of the screen's short side. */
const SELF_VIEW_FRACTIONS = [0.24, 0.3, 0.42];
const SELF_VIEW_MIN_EDGE = 72;
const SELF_VIEW_MAX_EDGE = 220;
/** However little room there is. */
const SELF_VIEW_SQUEEZED = 48;
/** A window that is let go flies on for so long. */
const FLING_SECONDS = 0.18;
/** With less of it in sight, it is put away. */
const TUCK_VISIBLE = 0.45;
const TUCK_OVERSHOOT = 24;

export function clamp(value: number, min: number, max: number): number {
  "worklet";
  return Math.min(Math.max(min, value), max);
}

interface Surroundings {
  area: Bounds;
  screen: Size;
  insets: Bounds;
  headerBottom: number | null;
  controls: Bounds | null;
  landscape: boolean;
  margin: number;
}

export function selfViewBounds(around: Surroundings): Bounds {
  const { area, screen, insets, headerBottom, controls, landscape, margin } = around;
  const right = Math.min(area.right, screen.width - insets.right, (landscape && controls?.left) || Infinity);
  const bottom = Math.min(
    area.bottom,
    screen.height - insets.bottom,
    (!landscape && controls?.top) || Infinity,
  );
  return {
    left: Math.max(area.left, insets.left) + margin,
    top: Math.max(area.top, insets.top, headerBottom ?? 0) + margin,
    right: right - margin,
    bottom: bottom - margin,
  };
}

/** The three sizes, as lengths of the window's short side. */
export function selfViewEdges(shortSide: number): number[] {
  return SELF_VIEW_FRACTIONS.map((fraction) =>
    clamp(Math.round(shortSide * fraction), SELF_VIEW_MIN_EDGE, SELF_VIEW_MAX_EDGE),
  );
}

export function fitEdge(edge: number, bounds: Bounds, landscape: boolean): number {
  "worklet";
  const width = bounds.right - bounds.left;
  const height = bounds.bottom - bounds.top;
  const most = landscape ? Math.min(height, width * 0.75) : Math.min(width, height * 0.75);
  return Math.max(SELF_VIEW_SQUEEZED, Math.min(edge, Math.floor(most)));
}

export function selfViewSize(edge: number, landscape: boolean): Size {
  "worklet";
  const long = Math.round((edge * 4) / 3);
  return landscape ? { width: long, height: edge } : { width: edge, height: long };
}

export function cornerOrigin(corner: Corner, bounds: Bounds, size: Size): Point {
  "worklet";
  return {
    x: corner.endsWith("left") ? bounds.left : Math.max(bounds.left, bounds.right - size.width),
    y: corner.startsWith("top") ? bounds.top : Math.max(bounds.top, bounds.bottom - size.height),
  };
}

// Before those who call it: the phone's build makes constants of worklets.
function cornerAt(centerY: number, side: Side, bounds: Bounds): Corner {
  "worklet";
  return centerY < (bounds.top + bounds.bottom) / 2 ? `top-${side}` : `bottom-${side}`;
}

/** Where a window comes to rest that is let go here. */
export function nearestCorner(origin: Point, velocity: Point, bounds: Bounds, size: Size): Corner {
  "worklet";
  const centerX = origin.x + velocity.x * FLING_SECONDS + size.width / 2;
  const centerY = origin.y + velocity.y * FLING_SECONDS + size.height / 2;
  return cornerAt(centerY, centerX < (bounds.left + bounds.right) / 2 ? "left" : "right", bounds);
}

/** The side that it is flung over, if any. */
export function tuckSide(originX: number, velocityX: number, bounds: Bounds, width: number): Side | null {
  "worklet";
  const x = originX + velocityX * FLING_SECONDS;
  const inSight = Math.min(x + width, bounds.right) - Math.max(x, bounds.left);
  if (inSight / width >= TUCK_VISIBLE) return null;
  return x + width / 2 < (bounds.left + bounds.right) / 2 ? "left" : "right";
}

export function tuckedOrigin(side: Side, screenWidth: number, width: number, y: number): Point {
  "worklet";
  return { x: side === "left" ? -width - TUCK_OVERSHOOT : screenWidth + TUCK_OVERSHOOT, y };
}

export function untuckCorner(side: Side, y: number, height: number, bounds: Bounds): Corner {
  return cornerAt(y + height / 2, side, bounds);
}

export function nearestSize(edge: number, edges: readonly number[]): number {
  "worklet";
  let best = 0;
  for (let index = 1; index < edges.length; index++) {
    if (Math.abs(edges[index] - edge) < Math.abs(edges[best] - edge)) best = index;
  }
  return best;
}
