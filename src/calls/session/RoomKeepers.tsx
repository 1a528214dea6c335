import { LocalVideoTrack, type Room, RoomEvent, Track } from "livekit-client";
import { useEffect } from "react";
import { appState } from "../../platform/appState";
import { facingOf, release, restartCamera } from "../camera";
import { startCallService } from "../phone/callService";
import { nativeCalls, onPhoneMute } from "../phone/nativeCallsInUse";
import { useDataSaverKeeper } from "./dataSaver";

interface RoomKeepersProps {
  room: Room;
  conversationId: string;
  callId: string | null;
}

const { Microphone, Camera, ScreenShare } = Track.Source;
const STALL_MS = 2000;

/** What has to be seen to while a call runs. None of it can end the call, and none shows anything. */
export function RoomKeepers({ room, conversationId, callId }: RoomKeepersProps) {
  useDataSaverKeeper(room);
  useScreenCaptureRelease(room);
  usePhoneMute(room, conversationId, callId);
  useCameraStallCheck(room);
  useCameraInBackground(room);
  return null;
}

/** The microphone of the call and the button on the phone's own call screen say the same. */
function usePhoneMute(room: Room, conversationId: string, callId: string | null) {
  useEffect(() => {
    if (!callId) return;
    const { localParticipant } = room;
    const turn = (isOn: boolean) => void localParticipant.setMicrophoneEnabled(isOn).catch(() => {});
    const report = (isMuted: boolean) => (publication: { source: Track.Source }, person: unknown) => {
      if (person === localParticipant && publication.source === Microphone) {
        nativeCalls.reportMuted(callId, isMuted);
      }
    };
    const [onMuted, onUnmuted] = [report(true), report(false)];
    const keepMuted = () => {
      if (localParticipant.getTrackPublication(Microphone) && nativeCalls.isMuted(callId)) turn(false);
    };
    keepMuted();
    const stop = onPhoneMute((id, isMuted) => {
      if (id === conversationId) turn(!isMuted);
    });
    room
      .on(RoomEvent.TrackMuted, onMuted)
      .on(RoomEvent.TrackUnmuted, onUnmuted)
      .on(RoomEvent.LocalTrackPublished, keepMuted);
    return () => {
      stop();
      room
        .off(RoomEvent.TrackMuted, onMuted)
        .off(RoomEvent.TrackUnmuted, onUnmuted)
        .off(RoomEvent.LocalTrackPublished, keepMuted);
    };
  }, [room, conversationId, callId]);
}

/** A screen that is shared no longer must not be filmed any longer. */
function useScreenCaptureRelease(room: Room) {
  useEffect(() => {
    let capture: MediaStreamTrack | undefined;
    const end = () => {
      if (capture) release(capture);
      capture = undefined;
    };
    const onPublished = ({ source, track }: { source: Track.Source; track?: Track }) => {
      if (source === ScreenShare) capture = track?.mediaStreamTrack;
    };
    const onUnpublished = ({ source }: { source: Track.Source }) => {
      // One that isn't over goes back into the room, after a gap in the network.
      if (source === ScreenShare && capture?.readyState === "ended") end();
    };
    room.on(RoomEvent.LocalTrackPublished, onPublished).on(RoomEvent.LocalTrackUnpublished, onUnpublished);
    return () => {
      room
        .off(RoomEvent.LocalTrackPublished, onPublished)
        .off(RoomEvent.LocalTrackUnpublished, onUnpublished);
      end();
    };
  }, [room]);
}

/** The system lets a call that goes on behind other apps film only when it was told so. */
function useCameraInBackground(room: Room) {
  useEffect(() => {
    const tell = ({ source }: { source: Track.Source }) => {
      if (source === Camera && appState.current() === "active") void startCallService();
    };
    room.on(RoomEvent.LocalTrackPublished, tell);
    return () => void room.off(RoomEvent.LocalTrackPublished, tell);
  }, [room]);
}

/** Some phones stop the camera while the app is away, and don't start it again. */
function useCameraStallCheck(room: Room) {
  useEffect(() => {
    let isOver = false;
    let isRunning = false;
    let isWanted = false;
    const check = async () => {
      isWanted = true;
      if (isRunning) return;
      isRunning = true;
      while (isWanted && !isOver) {
        isWanted = false;
        await restartIfStalled(room, () => isOver).catch(() => {}); // the next return looks again
      }
      isRunning = false;
    };
    const stop = appState.onChange((phase) => {
      if (phase === "active") void check();
    });
    return () => {
      isOver = true;
      stop();
    };
  }, [room]);
}

async function restartIfStalled({ localParticipant }: Room, isOver: () => boolean) {
  const publication = localParticipant.getTrackPublication(Camera);
  const track = publication?.track;
  if (!(track instanceof LocalVideoTrack) || publication?.isMuted) return;
  const before = await capturedFrames(track);
  if (before === null) return;
  await new Promise((resolve) => setTimeout(resolve, STALL_MS));
  const isSame = publication?.track === track && !publication.isMuted;
  if (isOver() || appState.current() !== "active" || !isSame) return;
  const now = await capturedFrames(track);
  if (now !== null && now <= before) await restartCamera(track, facingOf(track));
}

async function capturedFrames(track: LocalVideoTrack): Promise<number | null> {
  const reports = await track.sender?.getStats();
  let most: number | null = null;
  reports?.forEach(({ type, kind, frames }) => {
    if (type === "media-source" && kind === "video" && typeof frames === "number") {
      most = Math.max(most ?? 0, frames);
    }
  });
  return most;
}
