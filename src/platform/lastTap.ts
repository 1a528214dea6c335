/** The second tap of a double one comes within this time, says Android. */
export const DOUBLE_TAP_MS = 300;
/** In points: fingers that tap twice don't hit the very same one. */
export const SAME_PLACE = 24;

interface Place {
  x: number;
  y: number;
}

let place: Place | null = null;

export function noteTap(at: Place) {
  place = at;
}

export function lastTap(): Place | null {
  return place;
}
