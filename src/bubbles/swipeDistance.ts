/** How far the row must be aside when the finger leaves it. */
export const REPLY_DISTANCE = 56;
/** Beyond that distance the row follows the finger with this share of its way, and at last no more. */
const RESISTANCE = 0.3;
const MAX_DISTANCE = 96;
/** The finger's first movement decides whether it swipes the row or scrolls the list. */
export const SWIPE_STARTS = 12;
export const SCROLL_STARTS = 10;

export function rowOffset(travel: number): number {
  "worklet";
  const distance = Math.abs(travel);
  const eased =
    distance <= REPLY_DISTANCE ? distance : REPLY_DISTANCE + (distance - REPLY_DISTANCE) * RESISTANCE;
  return Math.sign(travel) * Math.min(eased, MAX_DISTANCE);
}

interface ArrowLook {
  opacity: number;
  scale: number;
}

/** Of the arrow at the edge from which the row moves away. */
export function arrowLook(away: number, isArmed: boolean): ArrowLook {
  "worklet";
  const shown = Math.min(1, Math.max(0, away / REPLY_DISTANCE));
  return { opacity: shown, scale: isArmed && away > 0 ? 1.12 : 0.5 + 0.5 * shown };
}
