/**
 * Gives the new value with everything in it that equals the previous one replaced by the previous object, so that
 * only what changed is drawn again. A value equal as a whole comes back as the previous object.
 */
export function keepEqual<Value>(next: Value, previous: unknown): Value {
  if (Object.is(next, previous)) return next;
  if (Array.isArray(next) && Array.isArray(previous)) return keepList(next, previous) as Value;
  if (next instanceof Map && previous instanceof Map) {
    return (isSame([...next], [...previous]) ? previous : next) as Value;
  }
  if (isRecord(next) && isRecord(previous)) return keepRecord(next, previous) as Value;
  return next;
}

function keepRecord(next: Record<string, unknown>, previous: Record<string, unknown>) {
  const kept: Record<string, unknown> = {};
  for (const key of Object.keys(next)) kept[key] = keepEqual(next[key], previous[key]);
  const isEqual =
    hasSameKeys(next, previous) && Object.keys(next).every((key) => Object.is(kept[key], previous[key]));
  return isEqual ? previous : kept;
}

/** Mostly one row changed or moved: what is equal at both ends is skipped, the few rows between are looked up. */
function keepList(next: unknown[], previous: unknown[]) {
  const shorter = Math.min(next.length, previous.length);
  let start = 0;
  while (start < shorter && isSame(next[start], previous[start])) start++;
  if (start === next.length && start === previous.length) return previous;
  let end = 0;
  while (end < shorter - start && isSame(next.at(-1 - end), previous.at(-1 - end))) end++;

  const before = new Map(previous.slice(start, previous.length - end).map((item) => [textOf(item), item]));
  const between = next.slice(start, next.length - end).map((item) => {
    const candidate = before.get(textOf(item));
    return isSame(candidate, item) ? candidate : item;
  });
  return [...previous.slice(0, start), ...between, ...previous.slice(previous.length - end)];
}

function textOf(value: unknown) {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined; // a big integer, say: then the row counts as new
  }
}

export function isSame(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => isSame(item, b[index]));
  }
  if (a instanceof Map && b instanceof Map) return isSame([...a], [...b]);
  return (
    isRecord(a) && isRecord(b) && hasSameKeys(a, b) && Object.keys(a).every((key) => isSame(a[key], b[key]))
  );
}

function hasSameKeys(a: Record<string, unknown>, b: Record<string, unknown>) {
  const keys = Object.keys(a);
  return keys.length === Object.keys(b).length && keys.every((key) => key in b);
}

/** Plain objects only: of others, such as dates, the parts don't show. */
function isRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
