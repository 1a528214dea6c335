/** Records carry their times as text, to the millisecond. */
export function isoTime(at: number): string;
export function isoTime(at: number | null): string | null;
export function isoTime(at: number | null) {
  return at === null ? null : new Date(at).toISOString();
}
