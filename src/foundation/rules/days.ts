// A day is a text, YYYY-MM-DD, of the phone's own calendar: text order is calendar order. Days never pass through
// UTC on the way to a Date, or the evening would already be tomorrow.

/** The day of a moment; today when none is given. */
export function isoDay(date = new Date()): string {
  const year = String(date.getFullYear()).padStart(4, "0");
  const month = String(date.getMonth() + 1).padStart(2, "0");
  return `${year}-${month}-${String(date.getDate()).padStart(2, "0")}`;
}

/** The beginning of a day on this phone. */
export function localDate(day: string): Date {
  const [year, month, date] = partsOf(day);
  return new Date(year, month - 1, date);
}

export function addDays(day: string, count: number): string {
  const [year, month, date] = partsOf(day);
  return isoDay(new Date(year, month - 1, date + count));
}

/** Counted between midnights in UTC, where every day has 24 hours. */
export function daysBetween(from: string, to: string): number {
  return Math.round((utcMidnight(to) - utcMidnight(from)) / 86_400_000);
}

function utcMidnight(day: string): number {
  const [year, month, date] = partsOf(day);
  return Date.UTC(year, month - 1, date);
}

function partsOf(day: string): [number, number, number] {
  const [year = 1970, month = 1, date = 1] = day.split("-").map(Number);
  return [year, month, date];
}
