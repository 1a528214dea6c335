import { useAuthStore } from "../auth/authStore";
import type { CallState } from "../model/callState";
import type { CallsInConnection, ConnectionParts } from "../sync/connectionParts";
import { isTakenOut, ringsMe, selectJoined, useCallStore } from "./callStore";
import { nativeCalls } from "./phone/nativeCallsInUse";
import { sinceLeft, tellLeft } from "./tellLeft";

/** A call keeps the socket open, also in the background. */
export const callsInConnection: CallsInConnection = {
  isJoined: () => useCallStore.getState().joinedConversationId !== null,
  ringsFor: (userId) => ringsMe(useCallStore.getState(), userId),
  onChange: useCallStore.subscribe,
  reset: () => useCallStore.getState().reset(),
};

export const callNews: Pick<ConnectionParts, "onCallState" | "onCallsSnapshot"> = {
  onCallState(told) {
    const call = sinceLeft(told);
    followJoined([call]);
    useCallStore.getState().apply(call);
  },
  onCallsSnapshot(told) {
    const calls = told.map(sinceLeft);
    followJoined(calls);
    useCallStore.getState().replaceAll(calls);
  },
};

/** First: what rings now must find this phone free. */
function followJoined(news: readonly CallState[]) {
  const store = useCallStore.getState();
  const { joinedConversationId: conversationId, agreed } = store;
  const meId = useAuthStore.getState().me?.id ?? "";
  if (!conversationId || !isTakenOut(store, news, meId)) return store.noteFirstNews(news, meId);
  const callId = agreed?.callId ?? selectJoined(store)?.callId;
  if (callId) nativeCalls.reportEnded(callId, "remote");
  store.setJoined(null);
  void tellLeft(conversationId); // who joined as another call began is taken for somebody in that one
}
