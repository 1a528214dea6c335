import { useAuthStore } from "../auth/authStore";
import { readSignIn } from "../auth/storedSignIn";
import { RUNNING_SLOT } from "../foundation/accountSlots";
import { api } from "../foundation/endpoints";
import { loadApiUrl } from "../foundation/serverAddress";
import { isLinkCall } from "../links/linkCallId";
import type { CallState } from "../model/callState";
import type { CallKind } from "../model/enumerations";
import { isConnected } from "../sync/connection";
import { getEngine, maybeEngine } from "../sync/engineInUse";
import { callIn, myRing, useCallStore } from "./callStore";
import { enterCall } from "./enterCall";
import { leaveLinkCall } from "./linkCalls";
import { nativeCalls } from "./phone/nativeCallsInUse";
import { ringReceipts } from "./ringReceipts";
import { tellLeft } from "./tellLeft";

/** Leads into the call that goes on in this chat, if there is one, as what the button said. */
export async function startCall(conversationId: string, kind: CallKind) {
  const call = callIn(conversationId);
  if (call && goesOn(call)) return joinCall(call, kind);
  const join = () => getEngine().startCall(conversationId, kind);
  await enterCall({ conversationId, callId: null, kind, join });
}

/** `call` as the person sees it. */
export async function joinCall(call: CallState, kind = call.kind) {
  const { conversationId, callId } = call;
  const isDeclined = () => useCallStore.getState().dismissed.has(myRing(call, myId()));
  const wasDeclined = isDeclined(); // one can still join it then
  let isAnswered = false;
  const join = async () => {
    isAnswered = true;
    nativeCalls.answeredInApp(callId);
    await getEngine().joinCall(conversationId);
  };
  const isWanted = () => isDeclined() === wasDeclined;
  const isIn = await enterCall({ conversationId, callId, kind, join, isWanted });
  if (isAnswered && !isIn) nativeCalls.reportEnded(callId, "failed"); // what is answered there has no end of its own
}

export function declineCall(call: CallState) {
  useCallStore.getState().dismiss(myRing(call, myId()));
  nativeCalls.reportEnded(call.callId, "local");
  maybeEngine()
    ?.rejectCall(call.conversationId)
    .catch(() => {}); // it stops ringing by itself
}

/** At once. What it answers lasts until the service knows. */
export async function hangUp(conversationId: string) {
  if (isLinkCall(conversationId)) return leaveLinkCall(conversationId);
  const call = callIn(conversationId);
  if (call) nativeCalls.reportEnded(call.callId, "local");
  const { joinedConversationId, setJoined } = useCallStore.getState();
  if (joinedConversationId === conversationId) setJoined(null);
  await tellLeft(conversationId);
}

/** Or it ends without whoever has just left it, and the service has yet to say so. */
function goesOn({ participants, ringing }: CallState): boolean {
  return participants.length > 0 && participants.length + ringing.length > 1;
}

/** Before the connection ends. Without a word, the others would wait half a minute for this person. */
export async function hangUpAny() {
  const { joinedConversationId } = useCallStore.getState();
  if (joinedConversationId !== null) await hangUp(joinedConversationId);
}

/** Whether it rings somewhere already, at this person's or at anybody's. */
export function ringReached({ reached, ringing }: CallState, userId?: string): boolean {
  if (!reached) return true;
  return userId === undefined ? reached.length > 0 || ringing.length === 0 : reached.includes(userId);
}

/** Tells the service once for each ring that it has reached this phone. */
export const confirmRing = ringReceipts({
  socket: () => (isConnected() ? ({ callId, ringId }) => getEngine().rangCall(callId, ringId) : null),
  async http({ conversationId, callId, ringId }) {
    // The system may have started the app for the ring alone.
    const signIn = await readSignIn(RUNNING_SLOT);
    if (signIn.state !== "present") return;
    await loadApiUrl(); // or the token would go to the default server
    await api.calls.rang(conversationId, { callId, ...(ringId && { ringId }) }, signIn.token);
  },
});

function myId(): string {
  return useAuthStore.getState().me?.id ?? "";
}
