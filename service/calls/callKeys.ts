/*
 * Keeps the sealed media keys of a running call in the call's own keys map, under the device each
 * share is sealed for, so they go when the call is forgotten. A sender's shares are stored and
 * sent on in one step, and a device that connects later is given what has piled up for it. A
 * request without shares is a question: it goes to the other participants, and the asking device
 * gets what is already kept for it.
 */
import type { CallKeyShare } from "../../src/model/clientFrames";
import type { ServerFrame } from "../../src/model/serverFrames";
import type { Asker, Change } from "../Change";
import { memberIn } from "../chats/membership";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { RunningCalls } from "./RunningCalls";

/** Passes keys on to the devices for which they are sealed, and keeps them for those that ask again. */
export function shareCallKeys(change: Change, asker: Asker, callId: string, shares: CallKeyShare[]) {
  const call = change.calls.withId(callId);
  if (!call) throw notFound();
  memberIn(change.store, call.conversationId, asker.userId);
  const frame = { type: "call.key" as const, conversationId: call.conversationId, callId };
  if (shares.length === 0) {
    const others = [...call.participants].filter((userId) => userId !== asker.userId);
    change.toUsers(others, { ...frame, shares });
    const own = call.keys.get(asker.deviceId) ?? [];
    if (own.length > 0) change.toDevice(asker.deviceId, { ...frame, shares: own });
    return;
  }
  // One share that names another user or device as its sender refuses the whole batch before
  // anything is kept.
  const isTheirs = shares.every(({ su, sd }) => su === asker.userId && sd === asker.deviceId);
  if (!isTheirs || !call.participants.has(asker.userId)) {
    throw new Failure("forbidden", MESSAGES.notAllowed);
  }
  for (const share of shares) {
    const device = change.store.first<{ user_id: string }>(
      `select user_id from devices join members using (user_id)
       where devices.id = ? and conversation_id = ? and left_at is null`,
      share.to,
      call.conversationId,
    );
    if (!device) continue; // signed out, or out of the chat, since the sender listed it
    // Shares are added in order of arrival and none replaces an earlier one.
    call.keys.set(share.to, [...(call.keys.get(share.to) ?? []), share]);
    change.toDevice(share.to, { ...frame, shares: [share] });
  }
}

/** For a device that has just connected. */
export function callKeyFrames(calls: RunningCalls, deviceId: string): ServerFrame[] {
  return calls.all.flatMap(({ id: callId, conversationId, keys }) => {
    const shares = keys.get(deviceId);
    return shares ? [{ type: "call.key", conversationId, callId, shares }] : [];
  });
}
