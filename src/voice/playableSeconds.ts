const LONGEST_S = 24 * 60 * 60;

/** A length in seconds, as others or a player tell it in ms. 0 for what can't be one. */
export function playableSeconds(durationMs: unknown): number {
  const seconds = typeof durationMs === "number" ? durationMs / 1000 : 0;
  return seconds > 0 && seconds <= LONGEST_S ? seconds : 0;
}
