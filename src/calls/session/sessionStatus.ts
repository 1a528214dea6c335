/*
 * Takes the first line that fits, so the order of the checks counts: an end or a failure comes
 * before all that is still under way.
 */
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { ringReached } from "../callActions";
import { type BusyEnd, type CallSession, wasBusy } from "./nextSession";
import type { CallSecurity } from "./useCallSecurity";

/** How the call stands, in one line. */
export function sessionStatus(
  session: CallSession | null,
  security: Pick<CallSecurity, "mode" | "room"> | null,
  call: CallState | null,
  meId: string,
  busyEnd: BusyEnd = null,
  waiting = false,
): string {
  if (!session || session.phase === "ended") {
    return session && wasBusy(session, busyEnd) ? t("On another call") : t("Call ended");
  }
  if (session.phase === "failed") return session.error ?? t("Could not connect the call");
  if (waiting) return t("Waiting for the host to let you in…");
  // The room stays null until a first key is installed.
  if (security?.mode === "e2ee" && !security.room) return t("Securing the call…");
  // Also without any call state, so below this the call is known and ringing.
  if (call?.state !== "ringing") return t("Connecting…");
  if (call.startedBy !== meId) return t("Joining…");
  return ringReached(call) ? t("Ringing…") : t("Calling…");
}
