/*
 * Gives each test a call store of its own and checks two rules: when news means that a person is
 * out of the joined call, and that the first report of a call fixes its kind. The table asks
 * isTakenOut before the news is applied, because the answer depends on who was in the call until
 * then.
 */
import { expect, test } from "vitest";
import type { CallState } from "../model/callState";
import { createCallStore, isTakenOut } from "./callStore";

const CALL: CallState = {
  ...{ conversationId: "chat", callId: "first", kind: "voice", state: "active", startedBy: "ana" },
  ...{ startedAt: "2027-01-01T12:00:00.000Z", answeredAt: null, participants: ["ana", "ben"], ringing: [] },
};

test.each<[string, Partial<CallState>, boolean]>([
  ["it goes on", {}, false],
  ["it goes on without this person", { participants: ["ana"] }, true],
  ["the next one rings in its chat", { callId: "next", participants: ["ana"], ringing: ["ben"] }, true],
  ["it is over", { state: "ended", participants: [] }, false], // the store sees to that
  ["another one rings elsewhere", { conversationId: "other", participants: ["cleo"] }, false],
])("back from a while without a network, with the service saying that %s", (_, news, isOut) => {
  const store = createCallStore();
  store.getState().apply(CALL);
  store.getState().setJoined("chat");
  expect(isTakenOut(store.getState(), [{ ...CALL, ...news }], "ben")).toBe(isOut);
  // Whoever has just pressed "Join" isn't in it yet.
  expect(isTakenOut(store.getState(), [{ ...CALL, ...news }], "cleo")).toBe(false);
});

test("a voice call can't turn into a video call under the finger that accepts it", () => {
  const store = createCallStore();
  const video: CallState = { ...CALL, kind: "video" };
  const kind = () => store.getState().byConversation.get("chat")!.kind;
  store.getState().apply(CALL);
  store.getState().apply(video);
  expect(kind()).toBe("voice");
  // A snapshot builds its map anew, so the kind has to be carried over from the call held before.
  store.getState().replaceAll([video]);
  expect(kind()).toBe("voice");
  // A new callId frees the kind: "first" stays a voice call, while "next" has no earlier report to
  // keep to.
  store.getState().apply({ ...video, callId: "next" });
  expect(kind()).toBe("video");
});
