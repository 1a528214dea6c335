/*
 * Decides whether a call shows as a floating window, and what that window holds. The session from
 * the call store drives it: the outer component returns nothing while there is no call to show or
 * its own page is up, and otherwise mounts a draggable window for the conversation. Inside, a
 * plain window with a face stands in until the call is live and has a room; then the lazily loaded
 * live window takes over.
 */
import { Suspense, useEffect } from "react";
import { useAuthStore } from "../../auth/authStore";
import { openCallScreen, useCallScreenOpening } from "../../calls/callScreens";
import { selectOngoing, useCallStore } from "../../calls/callStore";
import { endCall, useCallSession } from "../../calls/session/callSession";
import { sessionStatus } from "../../calls/session/sessionStatus";
import { t } from "../../foundation/i18n";
import { lazyAhead } from "../../foundation/lazyAhead";
import { InertView } from "../../platform/InertView";
import { useAreScreensHidden } from "../../ui/layers";
import { FaceView } from "./FaceView";
import { DraggedWindow, SmallButton, Window } from "./FloatingWindow";
import { useCallPeople } from "./useCallPeople";

// Large, like everything that works with the media room.
const [LiveWindow, loadLiveWindow] = lazyAhead(() => import("./LiveWindow"));

/** Keeps the call in sight while the person reads or writes elsewhere in the app. */
export function FloatingCall() {
  const session = useCallSession((store) => store.session);
  const isOnScreen = useCallSession(({ onScreen }) => onScreen === session?.conversationId);
  const isOpening = useCallScreenOpening(session?.conversationId ?? "");
  const isCovered = useAreScreensHidden();
  // Selects a boolean and not the room, so the effect below runs when a room comes or goes, not
  // when one replaces another.
  const hasRoom = useCallSession(({ room }) => room !== null);
  useEffect(() => {
    // While the call still has its page: otherwise the window would begin with "Connecting…".
    if (hasRoom) loadLiveWindow().catch(() => {}); // asked for again when it is needed
  }, [hasRoom]);
  // This return has to stay below the hooks, which must run in the same order at each render.
  if (!session || session.phase === "failed" || isOnScreen || isOpening) return null;
  const { conversationId, phase } = session;
  // The key mounts a new window when the conversation changes, so no drag position or state
  // carries over from one call to the next.
  return (
    <DraggedWindow key={conversationId}>
      <InertView isInert={isCovered}>
        <CallWindow conversationId={conversationId} isLive={phase === "live"} />
      </InertView>
    </DraggedWindow>
  );
}

function CallWindow({ conversationId, isLive }: { conversationId: string; isLive: boolean }) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const ongoing = useCallStore(selectOngoing(conversationId));
  const busyEnd = useCallStore((store) => store.busyEnd);
  const { session, security, room, call: lastCall } = useCallSession();
  // The chat's ongoing call comes first; the session's own copy fills in when the store has none.
  const call = ongoing ?? lastCall;
  const people = useCallPeople(conversationId, call, meId);
  const status = sessionStatus(session, security, call, meId, busyEnd);
  const onOpen = () => openCallScreen(conversationId);
  const onEnd = () => endCall(conversationId);

  // Used twice: as the whole window before the call is live, and as the fallback while the live
  // window's code loads, so the window doesn't vanish in between. The ring and the button to end
  // the call appear only once the phase is live.
  const waiting = (
    <Window
      label={t("Return to call with {title}, {status}", { title: people.title, status })}
      onOpen={onOpen}
      controls={isLive && <SmallButton icon="call" label={t("End call")} danger onPress={onEnd} />}
    >
      <FaceView face={people.face} ring={isLive} status={status} />
    </Window>
  );
  if (!isLive || !room) return waiting;
  return (
    <Suspense fallback={waiting}>
      <LiveWindow {...{ room, call, meId, people, onOpen, onEnd }} />
    </Suspense>
  );
}
