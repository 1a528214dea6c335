/** A time of a record in milliseconds. The service's clocks are trusted, its texts are not: one may not parse. */
export function msOr(time: string, fallback = Date.now()): number {
  const ms = Date.parse(time);
  return Number.isFinite(ms) ? ms : fallback;
}

export function msOrNull(time: string | null | undefined): number | null {
  const ms = time ? Date.parse(time) : Number.NaN;
  return Number.isFinite(ms) ? ms : null;
}
