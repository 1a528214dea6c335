/*
 * Checks the id generator with fixed bytes, a clock that misbehaves and a missing crypto global.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";

const NOW = Date.UTC(2026, 2, 1);

// Each test starts like a new process: the generator remembers the last id it made.
let ids: typeof import("./ids");
beforeEach(async () => {
  vi.resetModules();
  ids = await import("./ids");
});
afterEach(() => vi.unstubAllGlobals());

test("lays an id out as its time, a counter and random bytes", () => {
  // The counter takes the first twelve bits, 0xabc, and drops the d. In the third byte two bits
  // become the variant: 0xff turns into 0xbf.
  ids.setRandomBytes(() => Uint8Array.of(0xab, 0xcd, 0xff, 1, 2, 3, 4, 5, 6, 7));
  const id = ids.uuidv7(0x0123456789ab + 0.9);
  expect(id).toBe("01234567-89ab-7abc-bf01-020304050607");
  expect(id).toMatch(ids.UUID_RE);
  expect(ids.uuidv7Time(id)).toBe(0x0123456789ab);
});

test("ids rise while the clock stands still, goes back, or the counter runs over", () => {
  // The clock cycles through NOW, NOW - 1000 and NOW - 2000, so after the first id only the
  // counter can raise the next.
  const made = Array.from({ length: 5000 }, (_, index) => ids.uuidv7(NOW - (index % 3) * 1000));
  expect(made).toEqual([...made].sort());
  expect(new Set(made).size).toBe(made.length);
  expect(ids.uuidv7Time(made[1])).toBe(NOW);
  // 4999 steps exceed the counter's 4096 values, so it wraps at least once wherever it began.
  expect(ids.uuidv7Time(made[4999])).toBeGreaterThan(NOW);
});

test("makes nothing without a secure generator, and says what to do", () => {
  vi.stubGlobal("crypto", undefined);
  expect(() => ids.uuidv7()).toThrow("setRandomBytes");
  ids.setRandomBytes((count) => new Uint8Array(count));
  expect(ids.uuidv7()).toMatch(ids.UUID_RE);
});
