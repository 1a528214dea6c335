import { useAuthStore } from "../auth/authStore";
import type { CallState } from "../model/callState";
import type { CallsInConnection, ConnectionParts } from "../sync/connectionParts";
import { isTakenOut, ringsMe, selectJoined, useCallStore } from "./callStore";
import { nativeCalls } from "./phone/nativeCallsInUse";

/** A call keeps the socket open, also in the background. */
export const callsInConnection: CallsInConnection = {
  isJoined: () => useCallStore.getState().joinedConversationId !== null,
  ringsFor: (userId) => ringsMe(useCallStore.getState(), userId),
  onChange: useCallStore.subscribe,
  reset: () => useCallStore.getState().reset(),
};

export const callNews: Pick<ConnectionParts, "onCallState" | "onCallsSnapshot"> = {
  onCallState(call) {
    leaveIfTakenOut([call]);
    useCallStore.getState().apply(call);
  },
  onCallsSnapshot(calls) {
    leaveIfTakenOut(calls);
    useCallStore.getState().replaceAll(calls);
  },
};

/** First: what rings now must find this phone free. */
function leaveIfTakenOut(news: readonly CallState[]) {
  const store = useCallStore.getState();
  const call = selectJoined(store);
  if (!call || !isTakenOut(store, news, useAuthStore.getState().me?.id ?? "")) return;
  nativeCalls.reportEnded(call.callId, "remote");
  store.setJoined(null);
}
