import type { LocalVideoTrack } from "livekit-client";

export type Facing = "user" | "environment";

const RELEASE_AFTER_MS = 1500;

/** What the last turn of each camera asked for. Some phones don't tell how a camera stands. */
const facings = new WeakMap<object, Facing>();

export function facingOf(track: LocalVideoTrack | undefined): Facing {
  if (!track) return "user";
  const { facingMode } = track.mediaStreamTrack.getSettings();
  if (facingMode === "user" || facingMode === "environment") return facingMode;
  return facings.get(track) ?? "user";
}

export function rememberFacing(track: LocalVideoTrack, facing: Facing) {
  facings.set(track, facing);
}

/** Not once its call is over: nothing would turn it off again. */
export async function restartCamera(track: LocalVideoTrack, facing: Facing) {
  if (track.isStopped) return;
  const before = track.mediaStreamTrack;
  await track.restartTrack({ facingMode: facing });
  if (track.isMuted) track.mediaStreamTrack.stop(); // turned off meanwhile
  if (track.mediaStreamTrack !== before) setTimeout(() => release(before), RELEASE_AFTER_MS);
}

/** On the phone, a capture goes on until it is released. Browsers know no such thing. */
export function release(capture: MediaStreamTrack) {
  try {
    (capture as MediaStreamTrack & { release?: () => void }).release?.();
  } catch {
    // It was gone already.
  }
}
