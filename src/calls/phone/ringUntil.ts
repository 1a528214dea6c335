import { LIMITS } from "../../model/limits";

/** Whoever hears it late still gets a moment to answer. */
const SHORTEST_RING_MS = 10_000;

/** When a ring that began at this time ends. */
export function ringUntil(rungAt: string | undefined, now: number): number {
  const parsed = rungAt === undefined ? Number.NaN : Date.parse(rungAt);
  const end = (Number.isNaN(parsed) ? now : parsed) + LIMITS.CALL_RING_TIMEOUT_MS;
  return Math.min(Math.max(end, now + SHORTEST_RING_MS), now + LIMITS.CALL_RING_TIMEOUT_MS);
}
