import type { CallState } from "../../src/model/callState";
import type { CallTokenResponse } from "../../src/model/calls";
import { CallRangRequest } from "../../src/model/conversations";
import type { Change } from "../Change";
import { memberIn, memberRow } from "../chats/membership";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { on } from "../frameHandler";
import { MESSAGES } from "../messages";
import { hangUp, joinCall, noteRang, rejectCall, ringAgain, startCall } from "./calling";
import { shareCallKeys } from "./callKeys";
import { roomEntry } from "./roomEntry";

export const callFrames = [
  on("call.start", (change, asker, frame) => startCall(change, asker, frame.conversationId, frame.kind)),
  on("call.join", (change, asker, frame) => joinCall(change, asker, frame.conversationId)),
  on("call.leave", (change, asker, frame) => hangUp(change, asker, frame.conversationId)),
  on("call.reject", (change, { userId }, frame) => rejectCall(change, userId, frame.conversationId)),
  on("call.rang", (change, { userId }, frame) => noteRang(change, userId, frame.callId, frame.ringId)),
  on("call.ring", (change, { userId }, frame) =>
    ringAgain(change, userId, frame.conversationId, frame.userIds),
  ),
  on("call.key", (change, asker, frame) => shareCallKeys(change, asker, frame.callId, frame.shares)),
];

export const callEndpoints = [
  // It may overtake the frame with which the phone joins.
  signedIn("POST /calls/{id}/token", null, (change, asker, { path, headers }): CallTokenResponse => {
    const { userId, deviceId } = asker;
    memberIn(change.store, path.id, userId);
    const call = change.calls.in(path.id);
    if (!call) throw new Failure("not_found", MESSAGES.callOver);
    call.joinedWith.set(userId, deviceId);
    return { ...roomEntry(change, call.id, userId, headers), callId: call.id };
  }),
  signedIn("POST /calls/{id}/reject", null, (change, { userId }, { path }) =>
    rejectCall(change, userId, path.id),
  ),
  signedIn("POST /calls/{id}/rang", CallRangRequest, (change, { userId }, { body }) =>
    noteRang(change, userId, body.callId, body.ringId),
  ),
];

/** Those of the chats that this person is in. */
export function callsFor({ store, calls }: Change, userId: string): CallState[] {
  return calls.all
    .filter(({ conversationId }) => memberRow(store, conversationId, userId)?.left_at === null)
    .map((call) => call.state());
}
