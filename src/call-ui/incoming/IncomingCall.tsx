/*
 * Picks the one incoming call that may ring, puts it into the shared ring state and plays the
 * ringtone for it. The stored calls go through a database query that leaves out muted chats and
 * rings that went on too long. The sheet takes no props: it reads its call from the shared state.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import { useShallow } from "zustand/react/shallow";
import { useAuthStore } from "../../auth/authStore";
import { incomingCalls, myRing, useCallStore } from "../../calls/callStore";
import { useIncomingRing, useSheetCall } from "../../calls/incomingRing";
import { useRingingNatively } from "../../calls/phone/nativeCallsInUse";
import { useDbQuery } from "../../db/liveQuery";
import type { CallState } from "../../model/callState";
import { LIMITS } from "../../model/limits";
import { ringtone } from "../../platform/ringtone";
import { IncomingCallSheet } from "./IncomingCallSheet";
import { ringToShow } from "./ringToShow";

/** The service ends a ring. Should it not, the app does, a little later. */
const LONGEST_RING_MS = LIMITS.CALL_RING_TIMEOUT_MS + 5000;

/** Lets calls ring in the app. Once, at the root. */
export function IncomingCall() {
  const ring = useRing();
  const ringsNatively = useRingingNatively(ring?.callId);
  useLayoutEffect(() => useIncomingRing.setState({ ring }), [ring]);
  // Kept apart from the effect above so that the reset runs only when this component goes away,
  // not at each change of the ring.
  useLayoutEffect(() => () => useIncomingRing.setState({ ring: null, accepted: null }), []);
  useRingtone(ring !== null && !ringsNatively);
  const isOver = useSheetCall().call === null;
  useEffect(() => {
    // Or the sheet would come again each time that the person goes back to the call.
    if (isOver) useIncomingRing.setState({ accepted: null });
  }, [isOver]);
  return <IncomingCallSheet />;
}

function useRing(): CallState | null {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const hearsMuted = useAuthStore(({ me }) => me?.ringInMutedChats ?? false);
  // Without the shallow comparison, a new array holding the same calls would count as new input
  // for the query below.
  const calls = useCallStore(useShallow((store) => incomingCalls(store, meId)));
  const [expired, setExpired] = useState<readonly string[]>([]);
  const ring = useDbQuery(
    (db) => ringToShow(db, calls, { meId, hearsMuted, expired }),
    [calls, meId, hearsMuted, expired],
    ["conversations"],
  );

  const ringId = ring && myRing(ring, meId);
  // Hangs on the id and not on the call object, so news about the same ring does not start its
  // time again. Once expired, the id joins the list, the query runs anew and the next call may
  // ring.
  useEffect(() => {
    if (!ringId) return;
    const timer = setTimeout(() => setExpired((others) => [...others, ringId]), LONGEST_RING_MS);
    return () => clearTimeout(timer);
  }, [ringId]);
  return ring;
}

function useRingtone(isOn: boolean) {
  useEffect(() => {
    if (!isOn) return;
    void ringtone.start();
    return ringtone.stop;
  }, [isOn]);
}
