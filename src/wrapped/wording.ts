/*
 * Turns an hour, a weekday index or a count into text for the current language and locale.
 */
import { locale, msg, t } from "../foundation/i18n";
import { datePiece } from "../ui/datePieces";

const WEEKDAYS = [
  ...[msg("on Sundays"), msg("on Mondays"), msg("on Tuesdays"), msg("on Wednesdays")],
  ...[msg("on Thursdays"), msg("on Fridays"), msg("on Saturdays")],
];

/** "9 PM" or "21". */
export function hourWords(hour: number): string {
  return datePiece("hour", new Date(2026, 0, 1, hour));
}

/** 0 is Sunday. */
export function onWeekdays(weekday: number): string {
  // `in` checks the index: 6 finds Saturday, while 7 or -1 gives an empty text.
  return weekday in WEEKDAYS ? t(WEEKDAYS[weekday]) : "";
}

export function grouped(count: number): string {
  return new Intl.NumberFormat(locale()).format(count);
}
