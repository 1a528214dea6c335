/*
 * Moves the calls of chats through their life: starting, joining, hanging up, rejecting, ringing
 * again, and what happens by time alone. A step changes the sets of one RunningCall and then
 * usually hands it to settle, which either tells the members how it stands or, when it is over,
 * forgets it, ends its room and leaves a message in the chat. Before somebody enters a call they
 * are taken out of any other, which may end that one.
 */
import type { CallContent } from "../../src/model/content";
import type { CallKind } from "../../src/model/enumerations";
import { uuidv7 } from "../../src/model/ids";
import type { Asker, Change } from "../Change";
import { type ChatRow, chatRow, currentMemberIds, memberIn } from "../chats/membership";
import type { DueWork } from "../dueWork";
import { Failure, notFound } from "../failure";
import { waitingForKeys } from "../keys/readiness";
import { MESSAGES } from "../messages";
import { addMessage } from "../messaging/sending";
import { refuseUnreachable } from "../people/blocking";
import { pushMissed, pushRing, pushRingOver } from "../pushes/callPushes";
import { COME_BACK_WITHIN_MS, RunningCall } from "./RunningCalls";

/** What time does to calls: people stop ringing, and who doesn't come back is out. */
export const callTimes: DueWork = {
  nextAt: (_store, calls) => calls.nextDue(),
  run(change) {
    for (const call of change.calls.all) {
      // Both limits include the exact moment that nextDue names: somebody missing since 100,000 is
      // out at 130,000, not one millisecond later.
      const lost = [...call.missingSince].filter(([, since]) => since + COME_BACK_WITHIN_MS <= change.now);
      for (const [userId] of lost) leaveCall(change, call, userId);
      const inRoom = change.calls.rooms?.peopleIn(call.id) ?? [];
      const isDue = (userId: string) => call.ringing.has(userId) && call.ringsUntil(userId) <= change.now;
      // Who has answered is heard by the others, though the word of it may have got lost.
      for (const userId of inRoom.filter(isDue)) {
        joinCall(change, { userId, deviceId: call.joinedWith.get(userId)! }, call.conversationId);
      }
      // Looked up again after the joins above, since joinCall takes people out of ringing.
      const unheard = [...call.ringing].filter(isDue);
      if (unheard.length === 0) continue;
      // All of them stop before the one settle, so that isOver judges the final ringing set and
      // members aren't told once per person.
      for (const userId of unheard) stopRinging(change, call, userId, "missed");
      settle(change, call);
    }
  },
};

export function startCall(change: Change, asker: Asker, conversationId: string, kind: CallKind) {
  const { store, calls, now, time } = change;
  const { userId } = asker;
  const { chat } = memberIn(store, conversationId, userId);
  // Two people who call each other at once meet in one call.
  if (calls.in(conversationId)) return joinCall(change, asker, conversationId);
  // Comes before leaving the other call: if it throws, the caller stays in the call they have.
  refuseUnreachable(store, chat, userId);
  leaveOtherCall(change, userId);

  const members = currentMemberIds(store, conversationId);
  const waitingFor = waitingForKeys(store, members);
  // Decided once, at the start. With members A and B of whom B waits for keys, it is { on: false,
  // waitingFor: [B] }, and it stays so when B is ready later.
  const e2ee = { on: waitingFor.length === 0, waitingFor };
  const call = new RunningCall({ conversationId, kind, startedBy: userId, startedAt: time, e2ee }, now);
  // The call has to be registered and the caller in it before settle, which passes over unknown
  // calls and ends empty ones. If everybody else is busy, nobody rings and settle ends the call at
  // once.
  calls.add(call);
  enter(call, asker);
  ring(
    change,
    call,
    members.filter((id) => id !== userId),
  );
  settle(change, call);
}

export function joinCall(change: Change, asker: Asker, conversationId: string) {
  const { userId } = asker;
  const call = runningCall(change, userId, conversationId);
  if (call.participants.has(userId)) {
    // The newest device takes the call over; from here on hangUp ignores the earlier one.
    call.joinedWith.set(userId, asker.deviceId);
    return tell(change, call); // this device may not have heard of it
  }
  leaveOtherCall(change, userId);
  if (call.ringing.has(userId)) stopRinging(change, call, userId, "answered");
  enter(call, asker);
  // The first person other than the starter answers the call. Later joins keep that time, as the
  // length is counted from it.
  if (userId !== call.startedBy) call.answeredAt ??= change.time;
  settle(change, call);
}

/** Without a call there is nothing to leave: the phone may say so late, also when another device goes on with it. */
export function hangUp(change: Change, { userId, deviceId }: Asker, conversationId: string) {
  const call = change.calls.in(conversationId);
  if (!call?.participants.has(userId) || call.joinedWith.get(userId) !== deviceId) return;
  leaveCall(change, call, userId);
}

export function rejectCall(change: Change, userId: string, conversationId: string) {
  const call = change.calls.in(conversationId);
  if (!call?.ringing.has(userId)) return;
  stopRinging(change, call, userId, "rejected");
  // Noted before settle, so that the state sent out already shows it.
  call.declined.add(userId);
  settle(change, call);
}

/** People who haven't come, or have left, are rung again. */
export function ringAgain(change: Change, userId: string, conversationId: string, userIds: string[]) {
  const call = runningCall(change, userId, conversationId);
  if (!call.participants.has(userId)) throw notFound();
  const members = currentMemberIds(change.store, conversationId);
  // Narrowed to current members who aren't in the call. Somebody still ringing passes too and gets
  // a new rungAt, so their time starts again.
  ring(
    change,
    call,
    members.filter((id) => userIds.includes(id) && !call.participants.has(id)),
  );
  settle(change, call);
}

/** A device of theirs rings. */
export function noteRang(change: Change, userId: string, callId: string, ringId: string | undefined) {
  const call = change.calls.withId(callId);
  if (!call?.ringing.has(userId) || call.reached.has(userId)) return;
  // The ring id depends on rungAt, so late word of an earlier ring doesn't mark the new one as
  // reached. Word without a ring id is taken for the current ring.
  if (ringId && ringId !== call.ringIdFor(userId)) return;
  call.reached.add(userId);
  tell(change, call);
}

/** Somebody left the chat, or has no account any more. */
export function leaveCallsIn(change: Change, userId: string, conversationId: string) {
  const call = change.calls.in(conversationId);
  if (!call) return;
  // From now on only the others are told. Their phones would ring on, or go on listening in a room that stands elsewhere.
  change.toUsers([userId], { type: "call.state", ...call.state(true), participants: [], ringing: [] });
  if (call.participants.has(userId)) return leaveCall(change, call, userId);
  if (!call.ringing.has(userId)) return;
  stopRinging(change, call, userId, "missed");
  settle(change, call);
}

export function leaveOtherCall(change: Change, userId: string) {
  const other = change.calls.joinedBy(userId);
  if (other) leaveCall(change, other, userId);
}

function runningCall(change: Change, userId: string, conversationId: string): RunningCall {
  memberIn(change.store, conversationId, userId);
  const call = change.calls.in(conversationId);
  if (!call) throw new Failure("not_found", MESSAGES.callOver);
  return call;
}

/**
 * Doesn't touch ringing: joinCall ends that through stopRinging, which also sends the push.
 * tookPart isn't reduced when people leave, because the summary lists everybody who was in.
 */
function enter(call: RunningCall, { userId, deviceId }: Asker) {
  call.declined.delete(userId);
  call.busy.delete(userId);
  call.participants.add(userId);
  call.joinedWith.set(userId, deviceId);
  call.tookPart.add(userId);
}

function leaveCall(change: Change, call: RunningCall, userId: string) {
  call.participants.delete(userId);
  call.leftAt.set(userId, change.now);
  change.afterwards(() => change.calls.rooms?.remove(call.id, userId));
  settle(change, call);
}

function ring(change: Change, call: RunningCall, userIds: string[]) {
  for (const userId of userIds) {
    // A new ring starts from nothing: an earlier refusal no longer shows, and the phone has to
    // report anew that it rings.
    for (const list of [call.ringing, call.reached, call.declined, call.busy]) list.delete(userId);
    // Callers leave out those who are in this call, so a hit here means another one.
    if (change.calls.joinedBy(userId)) {
      call.busy.add(userId);
      continue;
    }
    call.ringing.add(userId);
    call.rungAt.set(userId, change.time);
    pushRing(change, call, userId);
  }
}

/**
 * Takes one person off the ring and pushes why; a missed call gets a second push. Members aren't
 * told here, so the caller has to settle or end the call afterwards.
 */
function stopRinging(
  change: Change,
  call: RunningCall,
  userId: string,
  reason: "answered" | "rejected" | "missed",
) {
  call.ringing.delete(userId);
  call.reached.delete(userId);
  pushRingOver(change, call, userId, reason);
  if (reason === "missed") pushMissed(change, call, userId);
}

/** Tells everybody how the call stands, and ends it when it is over. */
function settle(change: Change, call: RunningCall) {
  if (change.calls.in(call.conversationId) !== call) return; // it ended with the one before
  const chat = chatRow(change.store, call.conversationId);
  if (!isOver(call, chat)) return tell(change, call);
  for (const userId of [...call.ringing]) stopRinging(change, call, userId, "missed");
  // From here on settle passes over this call, so it leaves one message even when several people
  // drop out in the same run.
  change.calls.forget(call);
  const members = currentMemberIds(change.store, chat.id);
  change.toUsers(members, { type: "call.state", ...call.state(true), participants: [], ringing: [] });
  change.afterwards(() => change.calls.rooms?.end(call.id));
  sumUp(change, call, chat);
}

/**
 * An empty call is over even while phones still ring. Otherwise ringing keeps it going, and once
 * that stops an unanswered call ends. With one person left after an answer, a direct call is over
 * but a group call goes on.
 */
function isOver({ participants, ringing, answeredAt }: RunningCall, chat: ChatRow): boolean {
  if (participants.size === 0) return true;
  return ringing.size === 0 && (!answeredAt || (chat.kind === "direct" && participants.size === 1));
}

function tell(change: Change, call: RunningCall) {
  const members = currentMemberIds(change.store, call.conversationId);
  change.toUsers(members, { type: "call.state", ...call.state() });
}

/** What stays of the call in its chat. */
function sumUp(change: Change, call: RunningCall, chat: ChatRow) {
  const { id: callId, kind, startedBy, startedAt, answeredAt } = call;
  // The length runs from the answer, not the start: ten seconds of ringing and sixty of talk give
  // 60,000. Unanswered, it is 0 and the call counts as missed.
  const content: CallContent = {
    ...{ type: "call", callId, kind, startedBy, startedAt, endedAt: change.time },
    durationMs: answeredAt ? change.now - Date.parse(answeredAt) : 0,
    participants: [...call.tookPart],
    missed: !answeredAt,
    ...(call.busy.size > 0 && { busy: [...call.busy] }),
  };
  addMessage(change, chat, startedBy, { id: uuidv7(change.now), kind: "call", content });
}
