/*
 * Draws one video track over the whole of its parent, mirrored only while it is this person's own
 * camera and faces the user.
 */
import { type LocalVideoTrack, TrackEvent, type VideoTrack } from "livekit-client";
import { StyleSheet } from "react-native";
import { facingOf } from "../../calls/camera";
import { CallVideo } from "../../platform/CallVideo";
import type { RoomPerson } from "./roomPeople";
import { useRoomValue } from "./useRoomValue";

interface PersonVideoProps {
  person: RoomPerson;
  track: VideoTrack;
  fit: "cover" | "contain";
  zOrder?: number;
}

const RESTARTED = [TrackEvent.Restarted];

/** Fills what it lies in. One's own face is seen as in a mirror. */
export function PersonVideo({ person, track, ...video }: PersonVideoProps) {
  // Compared with the camera track itself, so that another local track, such as a shared screen,
  // isn't mirrored.
  const isOwnCamera = person.participant.isLocal && track === person.camera;
  // A restart can put another camera behind the same track object, so the facing is read again on
  // that event. `isOwnCamera` is tested first, which is what makes the cast to a local track hold.
  const isMirrored = useRoomValue(
    track,
    RESTARTED,
    () => isOwnCamera && facingOf(track as LocalVideoTrack) === "user",
  );
  return <CallVideo track={track} mirror={isMirrored} style={StyleSheet.absoluteFill} {...video} />;
}
