import type { CallsInConnection } from "../sync/connectionParts";
import { ringsMe, useCallStore } from "./callStore";

/** A call keeps the socket open, also in the background. */
export const callsInConnection: CallsInConnection = {
  isJoined: () => useCallStore.getState().joinedConversationId !== null,
  ringsFor: (userId) => ringsMe(useCallStore.getState(), userId),
  onChange: useCallStore.subscribe,
  reset: () => useCallStore.getState().reset(),
};
