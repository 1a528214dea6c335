type ByteRange = { start: number; end: number };

/**
 * The part of a file that a player asks for; `end` is the first byte left out. Null for the whole file, also for
 * what we do not understand, and "beyond" for a part that the file does not have.
 */
export function byteRange(header: string | undefined, size: number): ByteRange | "beyond" | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (!from && !to) return null;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to) + 1, size) : size;
  if (from && to && Number(to) < start) return null;
  return start < end ? { start, end } : "beyond";
}
