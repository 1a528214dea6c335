import { msg, t } from "../../foundation/i18n";
import type { CallKind } from "../../model/enumerations";
import { appActive } from "../../sync/backgroundPolicy";
import { whenConnected } from "../../sync/connection";
import { getEngine } from "../../sync/engineInUse";
import { microphoneAllowed } from "../callPermissions";
import { callIn, enterCall } from "../enterCall";
import { whenAppIsOpen } from "./appIsOpen";

const NO_MICROPHONE = msg("Allow the microphone to answer calls");
const NO_SERVICE = msg("Could not reach the server to answer the call");

/**
 * Answered outside of the app, which may be in the background or only just starting. Fails when this phone stays out, so
 * that it doesn't ring on.
 */
export async function answerFromPhone(conversationId: string, kind: CallKind, callId?: string) {
  await whenAppIsOpen();
  if (!appActive() && !(await microphoneAllowed())) throw new Error(t(NO_MICROPHONE));
  const join = async () => {
    await whenConnected().catch(() => {
      throw new Error(t(NO_SERVICE));
    });
    await getEngine().joinCall(conversationId);
  };
  const known = callIn(conversationId)?.callId ?? null;
  const isIn = await enterCall({ conversationId, callId: callId ?? known, kind, join });
  if (!isIn) throw new Error("The call was not answered");
}
