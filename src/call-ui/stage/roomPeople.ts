import { type Participant, type Room, RoomEvent, Track, type VideoTrack } from "livekit-client";
import { useEffect, useState } from "react";

/** Somebody in the media room, and the pictures of theirs that can be seen now. */
export interface RoomPerson {
  id: string;
  name: string | undefined;
  participant: Participant;
  camera: VideoTrack | null;
  screen: VideoTrack | null;
}

const PEOPLE_EVENTS = [
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.ParticipantNameChanged,
  RoomEvent.TrackSubscribed,
  // Not when it is unsubscribed: that is told while the picture is still there, and it would stay, black.
  RoomEvent.TrackSubscriptionStatusChanged,
  RoomEvent.TrackMuted,
  RoomEvent.TrackUnmuted,
  RoomEvent.LocalTrackPublished,
  RoomEvent.LocalTrackUnpublished,
] as const;

/** This person first. Somebody for whom nothing has changed stays the same record, so that their tile isn't drawn again. */
export function useRoomPeople(room: Room): readonly RoomPerson[] {
  const [people, setPeople] = useState(() => peopleIn(room, []));
  useEffect(() => {
    const look = () => setPeople((before) => peopleIn(room, before));
    look();
    for (const event of PEOPLE_EVENTS) room.on(event, look);
    return () => {
      for (const event of PEOPLE_EVENTS) room.off(event, look);
    };
  }, [room]);
  return people;
}

function peopleIn({ localParticipant, remoteParticipants }: Room, before: readonly RoomPerson[]) {
  const people = [localParticipant, ...remoteParticipants.values()]
    .filter(({ identity }) => identity)
    .map((participant) => {
      const now = personOf(participant);
      const known = before.find(({ id }) => id === now.id);
      return known && isSame(known, now) ? known : now;
    });
  const isUnchanged = people.length === before.length && people.every((one, index) => one === before[index]);
  return isUnchanged ? before : people;
}

function personOf(participant: Participant): RoomPerson {
  return {
    id: participant.identity,
    name: participant.name,
    participant,
    camera: pictureOf(participant, Track.Source.Camera),
    screen: pictureOf(participant, Track.Source.ScreenShare),
  };
}

function pictureOf(participant: Participant, source: Track.Source): VideoTrack | null {
  const publication = participant.getTrackPublication(source);
  return (!publication?.isMuted && (publication?.track as VideoTrack | undefined)) || null;
}

function isSame(one: RoomPerson, other: RoomPerson) {
  return (["name", "participant", "camera", "screen"] as const).every((field) => one[field] === other[field]);
}
