/*
 * Feeds the call store into the session and clears away a call that is over. One effect passes the
 * store on as events; two others watch the resulting phase and dismiss what ended or failed.
 */
import { Suspense, useEffect } from "react";
import { toast } from "../../ui/toast";
import { useCallStore } from "../callStore";
import { dismissCall, dispatchToSession, useCallSession } from "./callSession";
import { Session } from "./loadSession";
import { wasBusy } from "./nextSession";
import { useRingback } from "./useRingback";

/** How long a call that ended stays on the screen. */
export const ENDED_LINGER_MS = 900;
const BUSY_LINGER_MS = 2500;

/** Runs the one call that this phone is in. */
export function CallSessionHost() {
  const session = useCallSession((store) => store.session);
  const onScreen = useCallSession((store) => store.onScreen);
  useRingback(session?.phase === "live");

  useEffect(() => {
    const follow = (store = useCallStore.getState()) => {
      const { joinedConversationId: joined, joinedAt, agreed, byConversation: calls, busyEnd } = store;
      dispatchToSession({ type: "store", joined, joinedAt, agreed, calls, busyEnd });
    };
    // `subscribe` reports changes only, so a call joined before mounting has to be read here.
    follow();
    const stop = useCallStore.subscribe(follow);
    return () => {
      stop();
      const { onScreen } = useCallSession.getState();
      // `onScreen` belongs to the page that set it, not to the session, so it survives the reset.
      useCallSession.setState({ ...useCallSession.getInitialState(), onScreen });
    };
  }, []);

  useEffect(() => {
    if (session?.phase !== "ended") return;
    const lingerMs = wasBusy(session, useCallStore.getState().busyEnd) ? BUSY_LINGER_MS : ENDED_LINGER_MS;
    const timer = setTimeout(() => dismissCall(session.conversationId), lingerMs);
    return () => clearTimeout(timer);
  }, [session]);

  // While its page is in front, a failed call stays; once that page is left, `onScreen` changes
  // and this run dismisses it.
  useEffect(() => {
    // Its own page shows the reason itself.
    if (session?.phase !== "failed" || onScreen === session.conversationId) return;
    if (session.error) toast(session.error, "error");
    dismissCall(session.conversationId);
  }, [session, onScreen]);

  if (!session) return null;
  const { conversationId, joinedAt, agreed } = session;
  return (
    <Suspense>
      <Session key={`${conversationId}:${joinedAt}`} {...{ conversationId, joinedAt, agreed }} />
    </Suspense>
  );
}
