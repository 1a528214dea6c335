import { publicUser } from "../accounts/users";
import type { Change } from "../Change";
import type { RunningCall } from "../calls/RunningCalls";
import { chatRow, memberRow } from "../chats/membership";
import { MESSAGES } from "../messages";
import { push, pushDevices } from "./pushes";
import { translator } from "./wording";

/** Rings on phones whose app is closed. */
export function pushRing(change: Change, call: RunningCall, userId: string) {
  if (!rings(change, call, userId)) return;
  const { id: callId, conversationId, kind, startedAt } = call;
  const data = {
    ...{ type: "call", callId, conversationId, kind, startedAt, ringId: call.ringIdFor(userId) },
    rungAt: call.rungAt.get(userId),
    callerName: publicUser(change.store, call.startedBy).displayName,
    conversationName: chatRow(change.store, conversationId).name,
  };
  pushCall(change, userId, data);
}

export function pushRingOver(
  change: Change,
  { id: callId, conversationId }: RunningCall,
  userId: string,
  reason: "answered" | "rejected" | "missed",
) {
  pushCall(change, userId, { type: "call.end", callId, conversationId, reason });
}

export function pushMissed(change: Change, call: RunningCall, userId: string) {
  if (!rings(change, call, userId)) return;
  const { conversationId, kind } = call;
  const caller = publicUser(change.store, call.startedBy).displayName;
  for (const device of pushDevices(change.store, userId)) {
    if (device.parked) continue;
    const t = translator(device.language);
    const isLocked = JSON.parse(device.locked_chats).includes(conversationId);
    push(change, device, {
      data: { conversationId, kind, path: `/chat/${conversationId}` },
      body: t(kind === "video" ? MESSAGES.missedVideoCall : MESSAGES.missedVoiceCall),
      channel: "calls",
      // Whoever holds a locked phone neither learns who it was nor writes to them.
      ...(!isLocked && {
        title: chatRow(change.store, conversationId).name ?? caller,
        category: "missed-call",
      }),
    });
  }
}

/** Somebody waits at a call link. */
export function pushLinkGuest(change: Change, userId: string, linkId: string, guestId: string) {
  const { displayName: name } = publicUser(change.store, guestId);
  for (const device of pushDevices(change.store, userId)) {
    if (device.parked) continue;
    const body = translator(device.language)(MESSAGES.wantsToJoin, { name });
    push(change, device, { data: { type: "call-link.guest", linkId }, body, channel: "calls" });
  }
}

function pushCall(change: Change, userId: string, data: Record<string, unknown>) {
  for (const device of pushDevices(change.store, userId)) {
    if (!device.parked) push(change, device, { data });
  }
}

/** Muted chats ring only for people who want that. */
function rings({ store, now }: Change, { conversationId }: RunningCall, userId: string): boolean {
  const isMuted = (memberRow(store, conversationId, userId)?.muted_until ?? 0) > now;
  const ringsAnyway = "select 1 from users where id = ? and settings ->> '$.ringInMutedChats'";
  return !isMuted || store.first(ringsAnyway, userId) !== undefined;
}
