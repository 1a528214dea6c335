import {
  type LocalTrack,
  type LocalTrackPublication,
  ParticipantEvent,
  type Room,
  type Track,
} from "livekit-client";
import { release } from "../camera";

/** The library's own ways to send something again, which it hides, and to turn it on or off. */
interface Sender {
  publishOrRepublishTrack(
    track: LocalTrack,
    options?: unknown,
    isAgain?: boolean,
    ...more: unknown[]
  ): Promise<LocalTrackPublication>;
  setTrackEnabled(source: Track.Source, isOn: boolean, ...more: unknown[]): Promise<unknown>;
}

/**
 * After a gap in the network, the library takes microphone and camera out of the room and sends them again. With another
 * gap meanwhile it forgot them: they stayed on, and people read that they are off. Here they are put back as they were,
 * for the next return. What the room doesn't take is turned off. Once connected.
 */
export function keepThroughGaps({ engine, localParticipant }: Room) {
  let returns = 0;
  engine.on("restarting", () => {
    returns++;
  });
  const before = new WeakMap<LocalTrack, LocalTrackPublication>();
  localParticipant.on(ParticipantEvent.LocalTrackUnpublished, (publication) => {
    if (publication.track) before.set(publication.track, publication);
  });

  const sender = localParticipant as unknown as Sender;
  const send = sender.publishOrRepublishTrack.bind(localParticipant);
  sender.publishOrRepublishTrack = async (track, options, isAgain, ...more) => {
    const thisReturn = returns;
    try {
      return await send(track, options, isAgain, ...more);
    } catch (error) {
      const publication = before.get(track);
      if (!isAgain || !publication) throw error;
      if (returns === thisReturn) {
        track.stop();
        release(track.mediaStreamTrack);
        throw error;
      }
      publication.setTrack(track);
      localParticipant.trackPublications.set(publication.trackSid, publication);
      localParticipant.emit(ParticipantEvent.LocalTrackPublished, publication);
      return publication;
    }
  };

  // Until everything is sent again, the library turns nothing off, and never if some of it can't be sent: whoever had
  // pressed "Mute" was still heard.
  const turn = sender.setTrackEnabled.bind(localParticipant);
  sender.setTrackEnabled = (source, isOn, ...more) => {
    if (!isOn) void localParticipant.getTrackPublication(source)?.mute();
    return turn(source, isOn, ...more);
  };
}
