import { useAuthStore } from "../auth/authStore";
import { readSignIn } from "../auth/storedSignIn";
import { RUNNING_SLOT } from "../foundation/accountSlots";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { loadApiUrl } from "../foundation/serverAddress";
import { isLinkCall } from "../links/linkCallId";
import type { CallState } from "../model/callState";
import type { CallKind } from "../model/enumerations";
import { isConnected, whenConnected } from "../sync/connection";
import { getEngine, maybeEngine } from "../sync/engineInUse";
import { tell } from "../ui/ask";
import { toast } from "../ui/toast";
import { ensureCallPermissions } from "./callPermissions";
import { openCallScreen } from "./callScreens";
import { myRing, selectOngoing, useCallStore } from "./callStore";
import { lacksKeys, SETUP_ERROR } from "./keys/lacksKeys";
import { leaveLinkCall } from "./linkCalls";
import { nativeCalls } from "./phone/nativeCallsInUse";
import { ringReceipts } from "./ringReceipts";

/** The page opens at once: the service answers while it comes. */
export async function startCall(conversationId: string, kind: CallKind) {
  if (!(await ensureCallPermissions(kind))) return;
  const hasBegun = await enter(conversationId, () => getEngine().startCall(conversationId, kind));
  const { joinedConversationId } = useCallStore.getState();
  // Perhaps only the answer got lost, and the others are rung for nobody.
  if (!hasBegun && joinedConversationId !== conversationId) void leave(conversationId);
}

export async function joinCall(conversationId: string) {
  const { setAnswering } = useCallStore.getState();
  const call = callIn(conversationId);
  if (lacksKeys(call)) return tell(t(SETUP_ERROR)); // a toast would be behind the ringing call
  setAnswering(call?.callId ?? null);
  const isAllowed = await ensureCallPermissions(call?.kind ?? "voice").finally(() => setAnswering(null));
  if (!isAllowed) return;
  await enter(conversationId, async () => {
    if (call) nativeCalls.answeredInApp(call.callId);
    try {
      await getEngine().joinCall(conversationId);
    } catch (error) {
      if (call) nativeCalls.reportEnded(call.callId, "failed"); // what is answered there has no end of its own
      throw error;
    }
  });
}

export function declineCall(call: CallState) {
  const { me } = useAuthStore.getState();
  useCallStore.getState().dismiss(myRing(call, me?.id ?? ""));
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
  await leave(conversationId);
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

async function leave(conversationId: string) {
  await maybeEngine()
    ?.leaveCall(conversationId)
    .catch(() => {}); // the service notices who is gone
}

/** Counts as joined before the service has answered. Answers whether it agreed. */
async function enter(conversationId: string, ask: () => Promise<void>): Promise<boolean> {
  useCallStore.getState().setJoined(conversationId);
  const { joinedAt } = useCallStore.getState();
  openCallScreen(conversationId);
  // A question of the phone sends the app to the background, where the connection ends.
  whenConnected().catch(() => {});
  try {
    await ask();
    return true;
  } catch (error) {
    // Meanwhile the person may be in another call.
    const now = useCallStore.getState();
    if (now.joinedConversationId === conversationId && now.joinedAt === joinedAt) now.setJoined(null);
    toast(errorMessage(error), "error");
    return false;
  }
}

function callIn(conversationId: string): CallState | null {
  return selectOngoing(conversationId)(useCallStore.getState());
}
