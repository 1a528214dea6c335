import { readSignIn } from "../../auth/storedSignIn";
import { RUNNING_SLOT } from "../../foundation/accountSlots";
import { api } from "../../foundation/endpoints";
import { loadApiUrl } from "../../foundation/serverAddress";
import { isConnected } from "../../sync/connection";
import { getEngine } from "../../sync/engineInUse";
import { useCallStore } from "../callStore";

/** Declined outside of the app, which may have neither a screen nor a connection. */
export async function declineFromRing(conversationId: string, ringId: string) {
  useCallStore.getState().dismiss(ringId);
  if (isConnected()) {
    const isTold = await getEngine()
      .rejectCall(conversationId)
      .then(
        () => true,
        () => false,
      );
    if (isTold) return;
  }
  const signIn = await readSignIn(RUNNING_SLOT);
  if (signIn.state !== "present") return;
  await loadApiUrl(); // or the token would go to the default server
  await api.calls.reject(conversationId, signIn.token);
}
