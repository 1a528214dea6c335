import {
  type DisconnectReason,
  type RemoteTrack,
  Room,
  RoomEvent,
  type RoomOptions,
  Track,
} from "livekit-client";
import { useEffect, useEffectEvent, useState } from "react";
import { release } from "../camera";
import { callSignals } from "../signals/callSignals";
import { keepSwitchesOwn } from "./keepSwitchesOwn";
import { keepThroughGaps } from "./keepThroughGaps";

interface Entry {
  url: string;
  token: string;
}

interface MediaRoomEvents {
  onConnected(room: Room | null): void;
  onDisconnected(reason: DisconnectReason | undefined): void;
  /** `isLost` when there is no connection: otherwise only the microphone doesn't work. */
  onError(isLost: boolean): void;
}

/** Connected while there is an entry. Answers the sounds to play. */
export function useMediaRoom(
  entry: Entry | null,
  sealedRoom: Room | null,
  options: RoomOptions,
  events: MediaRoomEvents,
): RemoteTrack[] {
  const [sounds, setSounds] = useState<RemoteTrack[]>([]);
  const onConnected = useEffectEvent(events.onConnected);
  const onDisconnected = useEffectEvent(events.onDisconnected);
  const onError = useEffectEvent(events.onError);
  const makeRoom = useEffectEvent(() => {
    const room = sealedRoom ?? new Room(options);
    endWithCall(room);
    callSignals(room, sealedRoom !== null);
    return room;
  });

  const url = entry?.url;
  const token = entry?.token;
  useEffect(() => {
    if (!url || !token) return;
    const room = makeRoom();
    let isOver = false;
    const listen = () => setSounds(soundsIn(room));
    const hangUp = (reason?: DisconnectReason) => {
      if (!isOver) onDisconnected(reason);
    };
    room
      .on(RoomEvent.TrackSubscribed, listen)
      .on(RoomEvent.TrackUnsubscribed, listen)
      .on(RoomEvent.Disconnected, hangUp);

    const enter = async () => {
      try {
        await room.connect(url, token);
      } catch {
        if (!isOver) onError(true);
        return;
      }
      if (isOver) return;
      keepSwitchesOwn(room);
      keepThroughGaps(room);
      onConnected(room);
      await room.localParticipant.setMicrophoneEnabled(true).catch(() => {
        if (!isOver) onError(room.state === "disconnected");
      });
    };
    void enter();
    return () => {
      isOver = true;
      room
        .off(RoomEvent.TrackSubscribed, listen)
        .off(RoomEvent.TrackUnsubscribed, listen)
        .off(RoomEvent.Disconnected, hangUp);
      onConnected(null);
      setSounds([]);
      void room.disconnect();
    };
  }, [url, token]);
  return sounds;
}

/**
 * The library stops only what is in the room when the call ends. A camera or screen that comes later stayed on for a
 * quarter of a minute, and for good whatever was just being taken back into the room after a gap in the network.
 */
function endWithCall(room: Room) {
  const { localParticipant } = room;
  const publishTrack = localParticipant.publishTrack.bind(localParticipant);
  localParticipant.publishTrack = async (track, options) => {
    if (room.state === "disconnected") {
      // Stopped alone, a phone would go on saying that its screen is shared.
      release("mediaStreamTrack" in track ? track.mediaStreamTrack : track);
      throw new Error("The call is over"); // the library stops what it can't send
    }
    room.once(RoomEvent.Disconnected, () => track.stop());
    return publishTrack(track, options);
  };
}

function soundsIn({ remoteParticipants }: Room): RemoteTrack[] {
  return [...remoteParticipants.values()]
    .flatMap(({ trackPublications }) => [...trackPublications.values()])
    .flatMap(({ track }) => (track?.kind === Track.Kind.Audio ? [track as RemoteTrack] : []));
}
