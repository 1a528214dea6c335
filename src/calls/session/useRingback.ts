/*
 * Plays a ringing tone for as long as the joined call is still ringing, was started by this
 * person, isn't a link call, and the hook is told that it is live.
 */
import { useEffect } from "react";
import { useAuthStore } from "../../auth/authStore";
import { isLinkCall } from "../../links/linkCallId";
import { ringback } from "../../platform/ringback";
import { selectJoined, useCallStore } from "../callStore";

/** Lets the caller hear that it rings. */
export function useRingback(isLive: boolean) {
  const meId = useAuthStore(({ me }) => me?.id);
  const rings = useCallStore((store) => {
    const call = selectJoined(store);
    return call?.state === "ringing" && call.startedBy === meId && !isLinkCall(call.conversationId);
  });
  const isWanted = isLive && rings;
  useEffect(() => {
    if (!isWanted) return;
    ringback.start();
    // Runs as soon as one of these conditions ends, and on unmount.
    return ringback.stop;
  }, [isWanted]);
}
