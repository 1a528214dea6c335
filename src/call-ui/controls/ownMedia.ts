import { type LocalVideoTrack, type Room, ScreenSharePresets, Track } from "livekit-client";
import { useEffect, useState } from "react";
import type { AgreedCall } from "../../calls/agreedCall";
import { facingOf, rememberFacing, restartCamera } from "../../calls/camera";
import { claimCameraStart } from "../../calls/session/callSession";
import { heldForPrompt } from "../../calls/small-window/pictureInPicture";
import { t } from "../../foundation/i18n";
import { appState } from "../../platform/appState";
import { toast } from "../../ui/toast";
import { useSourceState } from "../stage/personFacts";

// What this person sends into a call: voice, face and screen. A failure is said, and the call goes on.

/** So long, a source that is wanted from the start counts as on its way. */
const SOURCE_START_MS = 4000;

const enteredAt = new WeakMap<Room, number>();

interface OwnSource {
  isOn: boolean;
  /** It can't be switched yet. */
  isStarting: boolean;
}

export function useOwnMedia(
  room: Room,
  isVideo: boolean,
): Record<"microphone" | "camera" | "screen", OwnSource> {
  const { Microphone, Camera, ScreenShare } = Track.Source;
  const microphone = useSourceState(room.localParticipant, Microphone);
  const camera = useSourceState(room.localParticipant, Camera);
  const screen = useSourceState(room.localParticipant, ScreenShare);
  const isMicrophoneStarting = useStillStarting(room, true, microphone !== "missing");
  const isCameraStarting = useStillStarting(room, isVideo, camera !== "missing");
  const source = (state: string, isStarting: boolean): OwnSource => ({
    isOn: state === "on" || isStarting,
    isStarting,
  });
  return {
    microphone: source(microphone, isMicrophoneStarting),
    camera: source(camera, isCameraStarting),
    screen: source(screen, false),
  };
}

function useStillStarting(room: Room, isWanted: boolean, isPublished: boolean): boolean {
  const [isLate, setLate] = useState(() => Date.now() >= startEnd(room));
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), startEnd(room) - Date.now());
    return () => clearTimeout(timer);
  }, [room]);
  return isWanted && !isPublished && !isLate;
}

/** Whoever comes back to the page of a call doesn't wait anew. */
function startEnd(room: Room): number {
  const since = enteredAt.get(room) ?? Date.now();
  enteredAt.set(room, since);
  return since + SOURCE_START_MS;
}

/** In a video call, once: who turns the camera off and leaves the page doesn't find it on again. */
export function useCameraStart(room: Room, { kind, hasCamera }: AgreedCall) {
  useEffect(() => {
    if (kind !== "video") return;
    const say = () => sayIn(room, t("Your camera is not available: the call goes on with audio only"));
    const start = () => {
      // Whoever has left the app while the call connected would be filmed without seeing it.
      if (appState.current() !== "active" || !claimCameraStart()) return;
      if (hasCamera) room.localParticipant.setCameraEnabled(true).catch(say);
      else say();
    };
    start();
    return appState.onChange(start);
  }, [room, kind, hasCamera]);
}

/** Not once the call is over. */
function sayIn({ state }: Room, failure: string) {
  if (state !== "disconnected") toast(failure, "error");
}

export async function toggleMicrophone(room: Room) {
  const { localParticipant } = room;
  await localParticipant
    .setMicrophoneEnabled(!localParticipant.isMicrophoneEnabled)
    .catch(() => sayIn(room, t("Your microphone is not available")));
}

export async function toggleCamera(room: Room) {
  const { localParticipant } = room;
  await heldForPrompt(() => localParticipant.setCameraEnabled(!localParticipant.isCameraEnabled)).catch(() =>
    sayIn(room, t("Your camera is not available")),
  );
}

export async function toggleScreen(room: Room) {
  const { localParticipant } = room;
  const { resolution } = ScreenSharePresets.h720fps15;
  try {
    await heldForPrompt(() =>
      localParticipant.setScreenShareEnabled(!localParticipant.isScreenShareEnabled, { resolution }),
    );
  } catch (error) {
    const { name = "", message = "" } = error as Partial<Error>;
    const hasRefused = `${name} ${message}`.includes("NotAllowed");
    if (!hasRefused) sayIn(room, t("Could not share your screen"));
  }
}

export async function flipCamera({ localParticipant }: Room) {
  const track = localParticipant.getTrackPublication(Track.Source.Camera)?.track as
    | LocalVideoTrack
    | undefined;
  if (!track) return;
  const before = facingOf(track);
  const next = before === "user" ? "environment" : "user";
  try {
    rememberFacing(track, next);
    await restartCamera(track, next);
  } catch {
    rememberFacing(track, before);
    await restartCamera(track, before).catch(() => {}); // the toast says it for both
    toast(t("Could not switch the camera"), "error");
  }
}

/** Phones name what a camera looks at, browsers list it among its abilities. */
type Camera = MediaDeviceInfo & {
  facing?: string;
  getCapabilities?: () => { facingMode?: string[] };
};

/** Whether there is a camera at the front and one at the back. */
export function useCanFlip(): boolean {
  const [canFlip, setCanFlip] = useState(false);
  useEffect(() => {
    let isOver = false;
    const look = async () => {
      // biome-ignore lint/style/noRestrictedGlobals: the call library brings this one to phones
      const devices: Camera[] = await navigator.mediaDevices.enumerateDevices();
      const facings = devices
        .filter(({ kind }) => kind === "videoinput")
        .flatMap((camera) => camera.facing ?? camera.getCapabilities?.().facingMode ?? []);
      const hasFront = facings.includes("front") || facings.includes("user");
      if (!isOver) setCanFlip(hasFront && facings.includes("environment"));
    };
    look().catch(() => {}); // then it isn't offered
    return () => {
      isOver = true;
    };
  }, []);
  return canFlip;
}
