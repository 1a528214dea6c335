/*
 * Pins down which texts the shared scalar schemas accept, mostly at the edges: lengths in UTF-16
 * units, times, ids and base64url.
 */
import { expect, test } from "vitest";
import { uuidv7 } from "./ids";
import { base64UrlText, IsoDate, text, trimmedText, Uuid } from "./scalars";

// 32 emoji are 64 units, so a maximum of 64 passes and 63 fails; a single one is 2, short of 3.
test("counts an emoji as two, as inputs and the service do", () => {
  expect(text(1, 64).safeParse("😀".repeat(32)).success).toBe(true);
  expect(text(1, 63).safeParse("😀".repeat(32)).success).toBe(false);
  expect(text(3, 9).safeParse("😀").success).toBe(false);
});

test("trims before it counts", () => {
  expect(trimmedText(1, 3).parse("  abc ")).toBe("abc");
  expect(trimmedText(1, 3).safeParse("   ").success).toBe(false);
});

// Seconds may be missing, the zone may not. Without the `m` flag `$` matches only at the very end,
// so a trailing line break fails.
test.each([
  ["2026-03-01T09:05:07.123Z", true],
  ["2026-03-01T09:05:07.123456+05:30", true],
  ["2026-03-01T09:05Z", true],
  ["2026-03-01 09:05:07Z", false],
  ["2026-03-01T09:05:07", false],
  ["2026-03-01T09:05:07Z\n", false],
  ["2026-13-01T09:05:07Z", false],
])("reads %j as a time: %s", (time, accepted) => {
  expect(IsoDate.safeParse(time).success).toBe(accepted);
});

test.each([
  [uuidv7(), true],
  [uuidv7().toUpperCase(), true],
  ["00000000-0000-0000-0000-000000000000", true],
  [uuidv7().replaceAll("-", ""), false],
  [`../${uuidv7()}`, false],
])("reads %j as an id: %s", (id, accepted) => {
  expect(Uuid.safeParse(id).success).toBe(accepted);
});

// Each value fits the 8 units, so the alphabet alone decides.
test.each([
  ["", true],
  ["aZ09-_", true],
  ["a+b", false],
  ["a/b", false],
  ["ab==", false],
])("reads %j as base64url: %s", (value, accepted) => {
  expect(base64UrlText(0, 8).safeParse(value).success).toBe(accepted);
});
