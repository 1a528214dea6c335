import { useLayoutEffect } from "react";
import { mustWipe } from "../auth/accounts/dataOwner";
import { useAuthStore } from "../auth/authStore";
import { isRestoreDue } from "../auth/keys/keyMarkers";
import { db } from "../db/connection";
import { usePrefsStore } from "../foundation/prefs";
import { within } from "../foundation/within";
import { useConnectionStore } from "../sync/connectionStore";
import { useDraftStore } from "../sync/drafts";

/** The rest of the app comes then in any case. */
const LONGEST_DRAWING_MS = 5000;
/** What connects has the line to itself at first. */
const CHAT_PAGE_AFTER_MS = 500;

let endDrawing: () => void;
const chatsDrawn = new Promise<void>((resolve) => {
  endDrawing = resolve;
});

/**
 * Half of the app's code works for the account, and a page would load it before anything is seen. The list of chats
 * only reads the database: for somebody who comes back it is drawn first. Answers when that is done, or null where
 * another page is asked for or the account has something to settle before its chats may be seen.
 */
export function openChatsFirst(): Promise<void> | null {
  const auth = useAuthStore.getState();
  const isList = ["/", "/chats"].includes(window.location.pathname);
  if (!isList || auth.status !== "signedIn" || !auth.me || !auth.deviceId || mustWipe(db, auth)) return null;
  if (isRestoreDue({ userId: auth.me.id, deviceId: auth.deviceId })) return null;

  usePrefsStore.getState().hydrate(db);
  useDraftStore.getState().hydrate(db);
  useConnectionStore.getState().setState("connecting");
  return within(LONGEST_DRAWING_MS, chatsDrawn);
}

/** The rows follow once their list has measured itself and what stands above it. Safari has no word for that. */
export function noteChatsDrawn() {
  const whenIdle = window.requestIdleCallback ?? requestAnimationFrame;
  const goOn = () => {
    endDrawing();
    setTimeout(fetchChatPage, CHAT_PAGE_AFTER_MS);
  };
  requestAnimationFrame(() => whenIdle(goOn));
}

/** All ways to use the page begin with one of these. */
const INPUTS = ["click", "contextmenu", "keydown", "mousedown", "pointerdown", "touchstart"];

/** Chats that may be read before anything works for their account: the last tap counts as soon as it can. */
export function useEarlyTaps(isStarting: boolean) {
  useLayoutEffect(() => {
    if (!isStarting) return;
    let tapped: EventTarget | null = null;
    const holdBack = (event: Event) => {
      event.stopPropagation();
      if (event.type !== "click") return;
      event.preventDefault(); // a link would load the page anew
      tapped = event.target;
    };
    const tapAgain = () =>
      tapped?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }));
    for (const input of INPUTS) window.addEventListener(input, holdBack, true);
    return () => {
      for (const input of INPUTS) window.removeEventListener(input, holdBack, true);
      setTimeout(tapAgain); // once all that works for the account is there
    };
  }, [isStarting]);
}

/** On a slow line, the first chat would open to an empty page. */
function fetchChatPage() {
  __prefetchImport("../routes/chat/[id]/index");
}
