import { DisconnectReason, LogLevel, type RoomOptions, setLogLevel } from "livekit-client";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { linkOf } from "../../links/linkCallId";
import type { CallState } from "../../model/callState";
import type { CallKind } from "../../model/enumerations";
import { CallSound } from "../../platform/CallSound";
import { callAudio } from "../../platform/callAudio";
import { toast } from "../../ui/toast";
import type { AgreedCall } from "../agreedCall";
import { hangUp } from "../callActions";
import { selectOngoing, useCallStore } from "../callStore";
import { nativeCalls } from "../phone/nativeCallsInUse";
import { whenLeft } from "../tellLeft";
import { dispatchToSession, isSameSession, useCallSession } from "./callSession";
import { comeBack } from "./comeBack";
import { RoomKeepers } from "./RoomKeepers";
import { useCallSecurity } from "./useCallSecurity";
import { useMediaRoom } from "./useMediaRoom";

interface SessionProps {
  conversationId: string;
  joinedAt: number;
  agreed: AgreedCall;
}

const ASK_AGAIN_MS = 3000;
/** So long, the others see "Connecting…". */
const ROOM_WAIT_MS = 20_000;

// The library would write down who talks to whom.
setLogLevel(LogLevel.silent);

export const ROOM_OPTIONS: RoomOptions = {
  adaptiveStream: true,
  dynacast: true,
  audioCaptureDefaults: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
  // The service's own room speaks the older protocol. Asking for the newer one first would cost a moment.
  singlePeerConnection: false,
  // It would hang up at each reload, and also when somebody stays who was asked whether to leave the page.
  disconnectOnPageLeave: false,
  reconnectPolicy: comeBack,
};

/** One call, from the way into its media room until it is left. It draws nothing. */
export default function Session({ conversationId, joinedAt, agreed }: SessionProps) {
  const { callId, kind } = agreed;
  const isCurrent = () => isSameSession(useCallSession.getState().session, { conversationId, joinedAt });
  const isLive = useCallSession(({ session }) => session?.phase === "live");
  const ongoing = useCallStore(selectOngoing(conversationId));
  const [known, setKnown] = useState<CallState | null>(ongoing);
  if (ongoing && ongoing !== known) setKnown(ongoing);
  const call = ongoing ?? known;

  const security = useCallSecurity(conversationId, agreed, ROOM_OPTIONS);
  const { mode, room: sealedRoom, error: securityError } = security;
  const publish = useEffectEvent((news: Partial<ReturnType<typeof useCallSession.getState>>) => {
    if (isCurrent()) useCallSession.setState(news);
  });
  useEffect(() => publish({ call }), [call]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the record is new each time, its fields are not
  useEffect(() => publish({ security }), Object.values(security));

  const hasHungUp = useRef(false);
  const hangUpOnce = () => {
    if (!hasHungUp.current) void hangUp(conversationId);
    hasHungUp.current = true;
  };
  const fail = useEffectEvent((error: string) => {
    if (isCurrent()) dispatchToSession({ type: "failed", error });
    hangUpOnce();
  });
  useEffect(() => {
    if (securityError) fail(securityError);
  }, [securityError]);

  const hasAudio = useCallAudio(kind);
  const entry = useRoomEntry(conversationId, callId, publish, fail);
  const isReady = isLive && hasAudio && (mode === "plain" || sealedRoom !== null);
  const sounds = useMediaRoom(isReady ? entry : null, sealedRoom, ROOM_OPTIONS, {
    onConnected: (room) => publish({ room }),
    onDisconnected(reason) {
      const ending = reason === undefined ? undefined : ENDINGS[reason];
      // It was never in the room: that is told as an error next, which says why the call ends.
      if (!ending && !useCallSession.getState().room) return;
      if (isCurrent()) dispatchToSession({ type: "ended" });
      if (ending) {
        hasHungUp.current = true; // the service knows
        if (callId) nativeCalls.reportEnded(callId, ending);
        if (reason === DisconnectReason.DUPLICATE_IDENTITY) toast(t("The call moved to your other device"));
      } else if (call && useCallStore.getState().byConversation.has(conversationId)) {
        hangUpOnce();
      }
    },
    onError(isLost) {
      if (isLost) fail(t("Could not connect the call"));
      else toast(t("Your microphone is not working: the others cannot hear you"), "error");
    },
  });

  const room = useCallSession((store) => store.room);
  return (
    <>
      {sounds.map((track) => (
        <CallSound key={track.sid} track={track} />
      ))}
      {room && entry && <RoomKeepers {...{ room, conversationId, callId }} />}
    </>
  );
}

/** Endings that the service has brought about, for the phone's own call screen. */
const ENDINGS: Partial<Record<DisconnectReason, "answeredElsewhere" | "remote">> = {
  [DisconnectReason.DUPLICATE_IDENTITY]: "answeredElsewhere",
  [DisconnectReason.PARTICIPANT_REMOVED]: "remote",
  [DisconnectReason.ROOM_DELETED]: "remote",
};

/** True once the sound has its way, or has to do without. */
function useCallAudio(kind: CallKind): boolean {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    let isOver = false;
    const done = () => {
      if (!isOver) setReady(true);
    };
    callAudio.start(kind).then(done, done);
    return () => {
      isOver = true;
      callAudio.stop().catch(() => {}); // the next call sets it anew
    };
  }, [kind]);
  return isReady;
}

function useRoomEntry(
  conversationId: string,
  callId: string | null,
  publish: (news: { waiting: boolean }) => void,
  fail: (error: string) => void,
) {
  const [entry, setEntry] = useState<{ url: string; token: string; callId: string } | null>(null);
  const onWaiting = useEffectEvent((waiting: boolean) => publish({ waiting }));
  const onFailure = useEffectEvent(fail);
  useEffect(() => {
    if (!callId) return;
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const link = linkOf(conversationId);
    const since = Date.now();
    const askAgain = () => {
      timer = setTimeout(() => void ask(), ASK_AGAIN_MS);
    };
    const ask = async () => {
      try {
        await whenLeft(conversationId);
        if (isOver) return;
        const answer = await (link ? api.callLinks.token(link) : api.calls.token(conversationId));
        if (isOver) return;
        const isWaiting = "waiting" in answer;
        onWaiting(isWaiting);
        if (isWaiting) return askAgain();
        // Of the next call in the chat: that this one is over is on its way.
        if ("callId" in answer && answer.callId !== callId) return;
        setEntry({ url: answer.url, token: answer.token, callId });
      } catch (error) {
        if (isOver) return;
        const isUnanswered = error instanceof ApiError && (error.status === 0 || error.status >= 500);
        // Before a link's door, people wait as long as they like.
        if (isUnanswered && (link || Date.now() - since < ROOM_WAIT_MS)) return askAgain();
        onWaiting(false);
        onFailure(errorMessage(error));
      }
    };
    void ask();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [conversationId, callId]);
  return entry?.callId === callId ? entry : null;
}
