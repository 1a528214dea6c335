import type { Room } from "livekit-client";
import { create } from "zustand";
import { isLinkCall } from "../../links/linkCallId";
import type { CallState } from "../../model/callState";
import { hangUp } from "../callActions";
import { useCallStore } from "../callStore";
import { leaveLinkCall } from "../linkCalls";
import { type CallSession, nextSession, type SessionEvent } from "./nextSession";
import type { CallSecurity } from "./useCallSecurity";

interface CallSessionStore {
  session: CallSession | null;
  /** The session's call, also after it is gone. */
  call: CallState | null;
  security: CallSecurity | null;
  /** Connected. */
  room: Room | null;
  /** The camera of a video call starts by itself once. */
  cameraStarted: boolean;
  /** Somebody has to let this person in. */
  waiting: boolean;
  /** The chat whose call page shows. */
  onScreen: string | null;
}

const NO_SESSION = {
  session: null,
  call: null,
  security: null,
  room: null,
  cameraStarted: false,
  waiting: false,
};

/** The one call that this phone is in. Only this folder writes to it. */
export const useCallSession = create<CallSessionStore>()(() => ({ ...NO_SESSION, onScreen: null }));

export function dispatchToSession(event: SessionEvent) {
  const { session } = useCallSession.getState();
  const next = nextSession(session, event);
  if (next === session) return;
  // While one ends, its page still shows who it was with.
  if (next && session && isSameSession(next, session)) useCallSession.setState({ session: next });
  else useCallSession.setState({ ...NO_SESSION, session: next });
  const isReplaced = session?.phase === "live" && next && next.conversationId !== session.conversationId;
  if (isReplaced) void hangUp(session.conversationId);
}

export function isSameSession(
  one: Pick<CallSession, "conversationId" | "joinedAt"> | null,
  other: Pick<CallSession, "conversationId" | "joinedAt"> | null,
): boolean {
  return one?.conversationId === other?.conversationId && one?.joinedAt === other?.joinedAt;
}

export function endCall(conversationId: string) {
  const { session } = useCallSession.getState();
  if (session?.conversationId === conversationId && session.phase === "live") void hangUp(conversationId);
}

/** Takes a call that is over off the screen. */
export function dismissCall(conversationId: string) {
  const { session } = useCallSession.getState();
  if (session?.conversationId !== conversationId || session.phase === "live") return;
  const { joinedConversationId, setJoined } = useCallStore.getState();
  if (joinedConversationId === conversationId) setJoined(null);
  dispatchToSession({ type: "dismissed" });
  if (isLinkCall(conversationId)) leaveLinkCall(conversationId);
}

/** While a call's page is in front. Answers how to end that. */
export function showCallScreen(conversationId: string): () => void {
  useCallSession.setState({ onScreen: conversationId });
  return () => {
    if (useCallSession.getState().onScreen === conversationId) useCallSession.setState({ onScreen: null });
  };
}

/** True once in each session. */
export function claimCameraStart(): boolean {
  const { session, cameraStarted } = useCallSession.getState();
  if (!session || cameraStarted) return false;
  useCallSession.setState({ cameraStarted: true });
  return true;
}
