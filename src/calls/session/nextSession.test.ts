/*
 * Runs nextSession through a table of a session, an event and the session expected after it. Rows
 * build on one live session in chat "a", joined at 5, and on store events whose defaults match it,
 * so each row spells out just what differs.
 */
import { expect, test } from "vitest";
import type { CallState } from "../../model/callState";
import { JUST_A_CALL } from "../agreedCall";
import { type CallSession, nextSession, type SessionEvent } from "./nextSession";

const agreed = { ...JUST_A_CALL, callId: "of a" };
const live: CallSession = {
  conversationId: "a",
  joinedAt: 5,
  agreed,
  phase: "live",
  seen: true,
  error: null,
};
const ended: CallSession = { ...live, phase: "ended" };
const store = (joined: string | null, there: string[], more: { joinedAt?: number; busyAt?: number } = {}) => {
  const { joinedAt = 5, busyAt } = more;
  // The first letter is the chat, the whole text names the call. "a, before" thus puts the call
  // "of a, before" into chat "a", which isn't the agreed "of a" and doesn't count as present.
  const calls = new Map(there.map((id) => [id[0], { callId: `of ${id}` } as CallState]));
  // Compared with joinedAt 5: a busy end at 5 belongs to this session, one at 4 to a call before
  // it.
  const busyEnd = busyAt === undefined ? null : { conversationId: "a", at: busyAt };
  return { type: "store", joined, joinedAt, agreed, calls, busyEnd } satisfies SessionEvent;
};

test.each<[string, CallSession | null, SessionEvent, CallSession | null]>([
  ["joining begins one", null, store("a", []), { ...live, seen: false }],
  [
    "a call that isn't there yet may still come",
    { ...live, seen: false },
    store("a", []),
    { ...live, seen: false },
  ],
  [
    "the one before it was still there",
    { ...live, seen: false },
    store("a", ["a, before"]),
    { ...live, seen: false },
  ],
  ["it has come", { ...live, seen: false }, store("a", ["a"]), live],
  ["it is gone", live, store("a", []), ended],
  ["hung up here", live, store(null, ["a"]), null],
  ["the service ended it", live, store(null, []), ended],
  ["starting it failed", { ...live, seen: false }, store(null, []), null],
  ["nobody was free", { ...live, seen: false }, store(null, [], { busyAt: 5 }), ended],
  ["nobody was free in a call before", live, store(null, ["a"], { busyAt: 4 }), null],
  [
    "another one takes its place",
    live,
    store("b", [], { joinedAt: 9 }),
    { ...live, conversationId: "b", joinedAt: 9, seen: false },
  ],
  ["one that ended stays for a moment", ended, store("a", []), ended],
  ["and gives way to the next", ended, store("a", ["a"], { joinedAt: 9 }), { ...live, joinedAt: 9 }],
  ["late failures of one that ended change nothing", ended, { type: "failed", error: "!" }, ended],
  ["a failure", live, { type: "failed", error: "!" }, { ...live, phase: "failed", error: "!" }],
])("%s", (_, session, event, next) => {
  const result = nextSession(session, event);
  expect(result).toEqual(next);
  // toEqual would accept a copy. An unchanged session has to be the same object, so that whoever
  // compares by identity sees no change.
  if (JSON.stringify(session) === JSON.stringify(next)) expect(result).toBe(session);
});
