/*
 * Shows a notification for an incoming call when nobody is looking at the page, and dismisses it
 * once the ring ends or another call takes its place. The effect hangs on the call's id alone, so
 * other changes to the ring don't show it anew.
 */
import { useEffect, useEffectEvent } from "react";
import { useAuthStore } from "../auth/authStore";
import { useIncomingRing } from "../calls/incomingRing";
import { db } from "../db/connection";
import { getUser } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import type { CallState } from "../model/callState";
import { appState } from "../platform/appState";
import { notifications } from "../platform/notifications";
import { CALLS_CHANNEL } from "./kinds";

/** A page that rings may lie behind another one, and browsers keep some of them silent. Draws nothing. */
export function PageRing({ meId }: { meId: string }) {
  const ring = useIncomingRing((state) => state.ring);
  const callId = ring?.callId;
  const tell = useEffectEvent(() => {
    if (ring) showRing(ring, meId).catch(() => {}); // the page rings all the same
  });
  useEffect(() => {
    // Looking is checked when the ring begins; coming back later doesn't by itself end the
    // notification.
    if (!callId || appState.isLooking()) return;
    tell();
    // The call's id is also the notification's name, which is how it is found again here.
    return () => void notifications.dismiss(callId);
  }, [callId]);
  return null;
}

function showRing({ callId, conversationId, kind, startedBy }: CallState, to: string) {
  const isLocked = usePrefsStore.getState().lockedChats.includes(conversationId);
  const callerName = getUser(db, startedBy)?.displayName;
  // The name appears for a known caller, in a chat that isn't locked, with previews not turned
  // off. Otherwise the body stays empty.
  const isNamed = callerName && !isLocked && useAuthStore.getState().me?.pushPreviews !== false;
  return notifications.show(callId, {
    title: kind === "video" ? t("Incoming video call") : t("Incoming voice call"),
    body: isNamed ? t("{callerName} is calling…", { callerName }) : "",
    data: { type: "call", to, conversationId, callId },
    channel: CALLS_CHANNEL,
  });
}
