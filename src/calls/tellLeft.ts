import { useAuthStore } from "../auth/authStore";
import type { CallState } from "../model/callState";
import { maybeEngine } from "../sync/engineInUse";
import { callIn, useCallStore } from "./callStore";

/** By chat, the last word of leaving its call that is on its way. */
const leaving = new Map<string, Promise<void>>();

/** For the service, which otherwise waits half a minute for somebody who is gone. */
export async function tellLeft(conversationId: string) {
  const telling = Promise.resolve(maybeEngine()?.leaveCall(conversationId)).catch(() => {}); // it notices by itself
  leaving.set(conversationId, telling);
  // Here at once, or the news of it would take out whoever has come back by then.
  const call = callIn(conversationId);
  if (call) useCallStore.getState().apply(sinceLeft(call));
  await telling;
  if (leaving.get(conversationId) === telling) leaving.delete(conversationId);
}

/** Once the service has heard of it, or never will: it takes out of the media room also who is back there by then. */
export async function whenLeft(conversationId: string) {
  await leaving.get(conversationId);
}

/** What the service tells before it has heard that this person left is true without them only. */
export function sinceLeft(call: CallState): CallState {
  if (!leaving.has(call.conversationId)) return call;
  return {
    ...call,
    participants: call.participants.filter((userId) => userId !== useAuthStore.getState().me?.id),
  };
}

/** The person is back in it. */
export function forgetLeaving(conversationId: string) {
  leaving.delete(conversationId);
}
