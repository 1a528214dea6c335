import { locale } from "../foundation/i18n";

/** The locale decides on names, order, and 12 or 24 hours. */
const PIECES = {
  time: { hour: "2-digit", minute: "2-digit" },
  clock: { hour: "numeric", minute: "2-digit" },
  hour: { hour: "numeric" },
  weekday: { weekday: "long" },
  shortWeekday: { weekday: "short" },
  date: { day: "numeric", month: "short" },
  dateWithYear: { day: "numeric", month: "short", year: "numeric" },
  dateInFigures: { day: "2-digit", month: "2-digit", year: "numeric" },
  shortMonth: { month: "short" },
  month: { month: "long" },
  monthWithYear: { month: "long", year: "numeric" },
  dayAndMonth: { day: "numeric", month: "long" },
  shortDay: { weekday: "short", day: "numeric", month: "short" },
  shortDayOfYear: { weekday: "short", day: "numeric", month: "short", year: "numeric" },
  dayInWords: { weekday: "long", day: "numeric", month: "long" },
} satisfies Record<string, Intl.DateTimeFormatOptions>;

const LAST_MOMENT = 8.64e15;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** A moment's weekday, date or time, as people here write it. */
export function datePiece(piece: keyof typeof PIECES, at: Date | number): string {
  const date = new Date(at);
  // A formatter keeps the time zone of its making, and phones travel. So it works in UTC and gets local time.
  const local = date.getTime() - date.getTimezoneOffset() * 60_000;
  // Somebody else may have written the first or the last moment that there is. Beyond them it throws.
  return formatterOf(piece).format(Math.max(-LAST_MOMENT, Math.min(local, LAST_MOMENT)));
}

/** Kept, since making one takes far longer than using it, and every row of a list needs some. */
function formatterOf(piece: keyof typeof PIECES): Intl.DateTimeFormat {
  const key = `${piece} ${locale()}`;
  let formatter = formatters.get(key);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale(), { ...PIECES[piece], timeZone: "UTC" });
    formatters.set(key, formatter);
  }
  return formatter;
}
