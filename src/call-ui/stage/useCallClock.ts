import { useEffect, useState } from "react";
import type { CallState } from "../../model/callState";
import { maybeEngine } from "../../sync/engineInUse";
import { formatClock } from "../../ui/dates";

/** How long the call has been going, second by second. Null until somebody answers. */
export function useCallClock(call: CallState | null): string | null {
  const answeredAt = call?.answeredAt ?? null;
  const [now, setNow] = useState(serverNow);
  useEffect(() => {
    if (answeredAt === null) return;
    setNow(serverNow());
    const timer = setInterval(() => setNow(serverNow()), 1000);
    return () => clearInterval(timer);
  }, [answeredAt]);
  return answeredAt === null ? null : formatClock(now - Date.parse(answeredAt));
}

/** The service says when it was answered, and this phone's clock may be minutes off. */
function serverNow(): number {
  return maybeEngine()?.serverNow() ?? Date.now();
}
