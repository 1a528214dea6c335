import { datePiece } from "../ui/datePieces";

/** The moment that a card is about: "Fri, Mar 7 · 6:00 PM". Empty when it is none. */
export function whenText(at: number): string {
  return Number.isNaN(at) ? "" : `${datePiece("shortDay", at)} · ${datePiece("clock", at)}`;
}
