/*
 * Checks that `ringIdOf` mixes the ring time into the last twelve hex digits of a call id, and
 * hands the id back untouched when the time is missing, unreadable or the start itself.
 */
import { expect, test } from "vitest";
import { ringIdOf } from "./ringId";

const startedAt = "2026-03-01T10:00:00.000Z";
/**
 * Written in hex so the expected tails can be worked out by hand: ffffffffffff xor 019ca8e19f78 is
 * fe63571e6087.
 */
const rungAt = new Date(0x019ca8e19f78).toISOString();

// The ring time has 41 bits: a 32-bit operator would lose the upper ones.
test.each([
  ["0198C0DE-0000-7000-8000-FFFFFFFFFFFF", rungAt, "0198c0de-0000-7000-8000-fe63571e6087"],
  ["0198c0de-0000-7000-8000-019ca8e19f78", rungAt, "0198c0de-0000-7000-8000-000000000000"],
  ["0198C0DE-0000-7000-8000-FFFFFFFFFFFF", startedAt, "0198C0DE-0000-7000-8000-FFFFFFFFFFFF"],
  ["0198C0DE-0000-7000-8000-FFFFFFFFFFFF", undefined, "0198C0DE-0000-7000-8000-FFFFFFFFFFFF"],
  ["0198C0DE-0000-7000-8000-FFFFFFFFFFFF", "soon", "0198C0DE-0000-7000-8000-FFFFFFFFFFFF"],
  ["not-a-uuid", rungAt, "not-a-uuid"],
])("call %s rung at %s has the ring id %s", (callId, ringTime, ringId) => {
  expect(ringIdOf(callId, startedAt, ringTime)).toBe(ringId);
});
