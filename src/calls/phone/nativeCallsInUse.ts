import { useSyncExternalStore } from "react";
import { callScreen } from "../../platform/callScreen";
import { useCallStore } from "../callStore";
import { tellLeft } from "../tellLeft";
import { answerFromPhone } from "./answerFromPhone";
import { declineFromRing } from "./declineFromRing";
import { NativeCalls } from "./NativeCalls";

type MuteListener = (conversationId: string, isMuted: boolean) => void;

const muteListeners = new Set<MuteListener>();

/** The app's way to the phone's own call screen. */
export const nativeCalls = new NativeCalls(callScreen, "Tolvex", {
  joinCall: answerFromPhone,
  declineCall: (conversationId, _callId, ringId) => declineFromRing(conversationId, ringId),
  async hangUp(conversationId) {
    const { joinedConversationId, setJoined } = useCallStore.getState();
    if (joinedConversationId === conversationId) setJoined(null); // it may not be in that call yet, but in another
    await tellLeft(conversationId);
  },
  setMuted(conversationId, isMuted) {
    for (const tell of muteListeners) tell(conversationId, isMuted);
  },
});

/** The person muted the call, or the opposite, on the phone's own screen. */
export function onPhoneMute(listener: MuteListener): () => void {
  muteListeners.add(listener);
  return () => muteListeners.delete(listener);
}

/** While it does, the app itself stays silent. */
export function useRingingNatively(callId: string | undefined): boolean {
  return useSyncExternalStore(
    (listener) => nativeCalls.subscribe(listener),
    () => callId !== undefined && nativeCalls.isRinging(callId),
  );
}
