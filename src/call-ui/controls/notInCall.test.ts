/*
 * Checks who of a chat's members counts as absent from its call, and which status and calling flag
 * each of them gets.
 */
import { expect, test } from "vitest";
import type { CallState } from "../../model/callState";
import { notInCall } from "./notInCall";

test("members who are missing can be rung, except while they are being rung", () => {
  // Ben is in both the ringing and the declined list, and ringing wins.
  const call = {
    participants: ["me", "ana"],
    ringing: ["ben", "cleo"],
    reached: ["ben"],
    declined: ["ben", "dan"],
  };
  expect(notInCall(call as unknown as CallState, ["ana", "ben", "cleo", "dan", "eva", "me"], "me")).toEqual([
    { id: "ben", status: "ringing", calling: false },
    { id: "cleo", status: "ringing", calling: true },
    { id: "dan", status: "declined", calling: false },
    { id: "eva", status: "away", calling: false },
  ]);
});
