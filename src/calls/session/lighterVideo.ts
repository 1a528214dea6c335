/** Of one size of one's own picture. Null where the sender sets none. */
export interface EncodingLimits {
  maxBitrate: number | null;
  maxFramerate: number | null;
  scaleResolutionDownBy: number | null;
}

export interface LimitsMemo {
  original: EncodingLimits[];
  applied: EncodingLimits[];
}

const FRAMES_PER_SECOND = 15;
/** For the sharpest size, the next, and all others. */
const BITS_PER_SECOND = [500_000, 250_000, 100_000];
const SHARPEST_SCALE = 2;

export function lighterEncodings(limits: readonly EncodingLimits[]): EncodingLimits[] {
  const scaleOf = ({ scaleResolutionDownBy }: EncodingLimits) => scaleResolutionDownBy ?? 1;
  const bySharpness = [...limits].sort((a, b) => scaleOf(a) - scaleOf(b));
  return limits.map((layer) => {
    const rank = bySharpness.indexOf(layer);
    const cap = BITS_PER_SECOND[Math.min(rank, BITS_PER_SECOND.length - 1)];
    return {
      maxBitrate: Math.min(layer.maxBitrate ?? cap, cap),
      maxFramerate: Math.min(layer.maxFramerate ?? FRAMES_PER_SECOND, FRAMES_PER_SECOND),
      scaleResolutionDownBy:
        rank === 0 ? Math.max(scaleOf(layer), SHARPEST_SCALE) : layer.scaleResolutionDownBy,
    };
  });
}

/**
 * What to write, null for nothing, and what to remember. Limits that the call library has set since are the new
 * originals: only what was written here is taken back.
 */
export function reconcileEncodings(
  current: readonly EncodingLimits[],
  remembered: LimitsMemo | null,
  isOn: boolean,
): { next: EncodingLimits[] | null; memo: LimitsMemo | null } {
  const memo = remembered?.applied.length === current.length ? remembered : null;
  const original = current.map((layer, index) =>
    memo && isEqual(memo.applied[index], layer) ? memo.original[index] : layer,
  );
  const wanted = isOn ? lighterEncodings(original) : original;
  const isSame = wanted.every((layer, index) => isEqual(layer, current[index]));
  return { next: isSame ? null : wanted, memo: isOn ? { original, applied: wanted } : null };
}

function isEqual(one: EncodingLimits, other: EncodingLimits): boolean {
  return (
    one.maxBitrate === other.maxBitrate &&
    one.maxFramerate === other.maxFramerate &&
    one.scaleResolutionDownBy === other.scaleResolutionDownBy
  );
}
