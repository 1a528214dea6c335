/*
 * Checks both plans with small hand-made calls: what the phone is told when one map of calls gives
 * way to another, and which rings stop. The table's cases turn each step into a short string, so
 * that kind, reason, call and order are compared at once.
 */
import { expect, test } from "vitest";
import type { CallState } from "../../model/callState";
import { planFromStates, ringsToStop } from "./ringPlan";

/**
 * The chat's id follows from the call's, which lets `joined("a")` point at the chat of call "a".
 */
const call = (callId: string, state: CallState["state"], ...ringing: string[]) =>
  ({ callId, conversationId: `chat ${callId}`, state, ringing }) as unknown as CallState;
const calls = (...all: CallState[]) => new Map(all.map((one) => [one.conversationId, one]));
const away = { meId: "me", joinedConversationId: null, appActive: false };
const rings = call("a", "ringing", "me");

test.each([
  ["rings while the app is away", calls(), calls(rings), away, ["incoming a"]],
  ["rings in the app alone while that is in front", calls(), calls(rings), { ...away, appActive: true }, []],
  ["is silent in a call", calls(), calls(rings), { ...away, joinedConversationId: "chat b" }, []],
  ["hears that a joined call goes on", calls(), calls(call("a", "active")), joined("a"), ["active a"]],
  ["missed a call", calls(rings), calls(), away, ["ended unanswered a"]],
  ["was in the call that ended", calls(call("a", "active", "me")), calls(), joined("a"), ["ended remote a"]],
  [
    "hears of the end before the next ring",
    calls(rings),
    calls(call("b", "ringing", "me")),
    away,
    ["ended unanswered a", "incoming b"],
  ],
])("the phone %s", (_, before, now, situation, expected) => {
  const steps = planFromStates(before, now, situation).map((step) => {
    if (step.type === "incoming") return `incoming ${step.call.callId}`;
    return step.type === "ended" ? `ended ${step.reason} ${step.callId}` : `active ${step.callId}`;
  });
  expect(steps).toEqual(expected);
});

function joined(callId: string) {
  return { ...away, joinedConversationId: `chat ${callId}` };
}

test("only a fresh snapshot stops what nobody knows", () => {
  const all = [call("B", "active"), rings];
  // Id "b" finds call "B" since case is ignored, and nobody rings there, so it stops. "new"
  // matches no call: it stops only with a snapshot.
  expect(ringsToStop(["a", "b", "new"], all, { meId: "me", snapshot: false })).toEqual(["b"]);
  expect(ringsToStop(["a", "b", "new"], all, { meId: "me", snapshot: true })).toEqual(["b", "new"]);
});
