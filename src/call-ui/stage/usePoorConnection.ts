import type { Room } from "livekit-client";
import { useEffect, useState } from "react";
import { isPoorConnection } from "./connectionQuality";
import { useConnectionQuality } from "./personFacts";

const POOR_NOTICE_AFTER_MS = 2000;
const POOR_NOTICE_CLEAR_MS = 4000;

/** Whether this phone's own connection has been bad for a while. Short dips don't count, short breathers neither. */
export function usePoorConnection({ localParticipant }: Room, isConnected: boolean): boolean {
  const isPoor = isPoorConnection(useConnectionQuality(localParticipant)) && isConnected;
  const [isNoticed, setNoticed] = useState(false);
  useEffect(() => {
    if (isPoor === isNoticed) return;
    const timer = setTimeout(() => setNoticed(isPoor), isPoor ? POOR_NOTICE_AFTER_MS : POOR_NOTICE_CLEAR_MS);
    return () => clearTimeout(timer);
  }, [isPoor, isNoticed]);
  return isNoticed;
}
