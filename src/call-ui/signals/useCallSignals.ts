import type { Room } from "livekit-client";
import { useEffect, useEffectEvent } from "react";
import { type CallSignals, callSignals } from "../../calls/signals/callSignals";

/** Those of the room, for the page of its call. `onRaised` hears of each hand that somebody else raises. */
export function useCallSignals(
  room: Room,
  onRaised: (userId: string) => void,
  encryptedOnly: boolean,
): CallSignals {
  const signals = callSignals(room, encryptedOnly);
  const raised = useEffectEvent(onRaised);
  useEffect(() => signals.onRaised((userId) => raised(userId)), [signals]);
  return signals;
}
