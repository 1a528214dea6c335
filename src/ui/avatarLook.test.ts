import { expect, test } from "vitest";
import { initials, placeOf } from "./avatarLook";

test.each([
  ["Ana", "A"],
  ["  ana   maría de la torre ", "AT"],
  ["“Big” Ben 🎉", "BB"],
  ["🎉 4ever", "4"],
  ["𐐨da Łoś", "𐐀Ł"],
  ["ßa", "SS"],
  ["🎉 !", "?"],
  ["   ", "?"],
])("%o gives the initials %s", (name, letters) => {
  expect(initials(name)).toBe(letters);
});

test("an id has the same colours on every phone", () => {
  // The last one's hash is the lowest of all 32-bit numbers.
  expect(["", "me", "a", "abc", "polygenelubricants"].map((id) => placeOf(id, 8))).toEqual([0, 0, 1, 2, 0]);
});
