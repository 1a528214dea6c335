import type { RemoteTrack } from "livekit-client";

/** Phones play what they receive by themselves. */
export function CallSound(_: { track: RemoteTrack }) {
  return null;
}
