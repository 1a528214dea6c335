import { useEffect, useState } from "react";
import { ringReached } from "../../calls/callActions";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { formatClock } from "../../ui/dates";
import { StatusLine } from "../frame/StatusLine";

interface CallStatusProps {
  call: CallState | null;
  isConnected: boolean;
}

/** How a call stands that this phone is in. */
export function CallStatus({ call, isConnected }: CallStatusProps) {
  if (!isConnected) return <StatusLine text={t("Reconnecting…")} />;
  if (call?.state === "ringing") return <StatusLine text={t(ringReached(call) ? "Ringing…" : "Calling…")} />;
  return call?.answeredAt ? (
    <Clock since={Date.parse(call.answeredAt)} />
  ) : (
    <StatusLine text={t("Connected")} />
  );
}

function Clock({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <StatusLine text={formatClock(now - since)} />;
}
