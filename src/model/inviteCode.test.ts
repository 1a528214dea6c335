/*
 * Checks how typed invite codes are reduced to eight raw characters, and that formatting can be
 * undone.
 */
import { expect, test } from "vitest";
import { formatInviteCode, normalizeInviteCode } from "./inviteCode";

// Ten characters lose a leading BV. BVABCDEFG has nine, keeps it and fails the eight-character
// pattern.
test.each([
  ["bv-abcd-efgh", "ABCDEFGH"],
  ["BVABCDEFGH", "ABCDEFGH"],
  ["  abcd efgh ", "ABCDEFGH"],
  ["BVBVABCDEF", "BVABCDEF"],
  ["BVABCDEF", "BVABCDEF"],
  ["BVABCDEFG", null],
  ["ABCDEFGHJ", null],
  ["ABCD-EFG1", null],
  ["", null],
])("reads %j as %j", (typed, rawCode) => {
  expect(normalizeInviteCode(typed)).toBe(rawCode);
});

test("reads back the code it shows", () => {
  expect(formatInviteCode("ABCDEFGH")).toBe("BV-ABCD-EFGH");
  expect(normalizeInviteCode(formatInviteCode("BVBV2345"))).toBe("BVBV2345");
});
