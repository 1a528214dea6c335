/*
 * Compares the encoder with the platform's on whole characters, then pins where the pair differs
 * from it: lone surrogates and damaged bytes.
 */
import { expect, test } from "vitest";
import { utf8Decode, utf8Encode } from "./utf8";

test("writes what every other encoder writes", () => {
  const text = "hi é € 👍🏽";
  expect(utf8Encode(text)).toEqual(new TextEncoder().encode(text));
  expect(utf8Decode(utf8Encode(text))).toBe(text);
});

test("keeps half an emoji", () => {
  expect(utf8Decode(utf8Encode("\ud83d"))).toBe("\ud83d");
});

// A missing byte counts as 0: 0xc3 leaves 3, shifted by six bits to 0xC0.
test.each([
  [[0x80, 0x41], "\uFFFDA"],
  [[0xff, 0x41], "\uFFFDA"],
  [[0xc3], "\u00C0"],
  [[0xc3, 0x41], "\u00C1"],
  [[0xc0, 0x80], "\u0000"],
])("makes text of the damaged bytes %j", (bytes, text) => {
  expect(utf8Decode(Uint8Array.from(bytes))).toBe(text);
});

test("refuses codes beyond the last character", () => {
  // These bytes yield 0x1FFFFF, above the limit 0x10FFFF.
  expect(() => utf8Decode(Uint8Array.of(0xf7, 0xbf, 0xbf, 0xbf))).toThrow();
});
