/*
 * Plays a remote track through an element on the page, removed on unmount or when the track
 * changes.
 */
import type { RemoteTrack } from "livekit-client";
import { useEffect } from "react";

/** Lets somebody be heard. */
export function CallSound({ track }: { track: RemoteTrack }) {
  useEffect(() => {
    const element = track.attach();
    document.body.append(element);
    return () => {
      track.detach(element);
      element.remove();
    };
  }, [track]);
  return null;
}
