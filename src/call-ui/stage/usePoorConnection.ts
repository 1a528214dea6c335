import type { Room } from "livekit-client";
import { isPoorConnection } from "./connectionQuality";
import { useConnectionQuality } from "./personFacts";
import { useSteadyFlag } from "./useSteadyFlag";

const POOR_NOTICE_AFTER_MS = 2000;
const POOR_NOTICE_CLEAR_MS = 4000;

/** Whether this phone's own connection has been bad for a while. Short dips don't count, short breathers neither. */
export function usePoorConnection({ localParticipant }: Room, isConnected: boolean): boolean {
  const isPoor = isPoorConnection(useConnectionQuality(localParticipant)) && isConnected;
  return useSteadyFlag(isPoor, POOR_NOTICE_AFTER_MS, POOR_NOTICE_CLEAR_MS);
}
