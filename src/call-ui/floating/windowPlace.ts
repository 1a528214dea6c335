export const WINDOW_WIDTH = 100;
export const WINDOW_HEIGHT = 140;
/** To the edges of the room that the phone leaves free. */
const WINDOW_MARGIN = 12;
/** So far, in seconds, a flick carries the window on. */
const FLING_S = 0.12;
/** From the top, where it shows first: below the header, and the bar of the chat that leads back to the call. */
const FIRST_TOP = 120;

interface Point {
  x: number;
  y: number;
}

/** The app's window, and what the phone needs of it at each side. */
export interface Area {
  width: number;
  height: number;
  top: number;
  bottom: number;
  left: number;
  right: number;
}

/** Where a window rests that was let go: always at the left or the right. The velocity is in points per second. */
export function snapWindow(at: Point, velocity: Point, area: Area): Point {
  "worklet";
  const minX = area.left + WINDOW_MARGIN;
  const maxX = Math.max(minX, area.width - area.right - WINDOW_MARGIN - WINDOW_WIDTH);
  const minY = area.top + WINDOW_MARGIN;
  const maxY = Math.max(minY, area.height - area.bottom - WINDOW_MARGIN - WINDOW_HEIGHT);
  const middle = at.x + velocity.x * FLING_S + WINDOW_WIDTH / 2;
  const top = at.y + velocity.y * FLING_S;
  return {
    x: middle < area.width / 2 ? minX : maxX,
    y: Math.min(Math.max(top, minY), maxY),
  };
}

export function firstWindowPlace(area: Area): Point {
  return snapWindow({ x: area.width, y: area.top + FIRST_TOP }, { x: 0, y: 0 }, area);
}
