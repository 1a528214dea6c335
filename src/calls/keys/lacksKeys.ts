import { useE2eeStore } from "../../crypto/e2eeStore";
import { msg } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";

export const SETUP_ERROR = msg("Set up encryption on this phone to join encrypted calls.");

/**
 * A phone that waits for the recovery phrase rings as well. Once it has joined, the call ends for everybody, though the
 * person could have answered elsewhere. Null is a call that only the phone's own call screen knows of yet.
 */
export function lacksKeys(call: CallState | null): boolean {
  const { status } = useE2eeStore.getState();
  if (!call) return status === "restore"; // somebody else's missing keys are rare
  return call.e2ee?.on === true && (status === "setup" || status === "restore");
}
