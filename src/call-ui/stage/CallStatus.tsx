/*
 * Picks one line of words for the state of a call: a lost connection goes before ringing, and
 * ringing before the clock.
 */
import { ringReached } from "../../calls/callActions";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { StatusLine } from "../frame/StatusLine";
import { useCallClock } from "./useCallClock";

interface CallStatusProps {
  call: CallState | null;
  isConnected: boolean;
}

/** How a call stands that this phone is in. */
export function CallStatus({ call, isConnected }: CallStatusProps) {
  const clock = useCallClock(call);
  if (!isConnected) return <StatusLine text={t("Reconnecting…")} />;
  // A null call skips this and gets the clock or, without one, the plain word.
  if (call?.state === "ringing") return <StatusLine text={t(ringReached(call) ? "Ringing…" : "Calling…")} />;
  return <StatusLine text={clock ?? t("Connected")} />;
}
