import {
  type LocalTrack,
  type LocalTrackPublication,
  ParticipantEvent,
  type Room,
  Track,
  TrackEvent,
} from "livekit-client";
import { release } from "../camera";

/** The library's own ways to send everything again, which it hides, and to turn something on or off. */
interface Sender {
  /** Whoever turns something on waits for it. */
  republishPromise: Promise<void> | undefined;
  republishAllTracks(): Promise<void>;
  publishOrRepublishTrack(track: LocalTrack, options: unknown, isAgain: true): Promise<unknown>;
  setTrackEnabled(source: Track.Source, isOn: boolean, ...more: unknown[]): Promise<unknown>;
}

const { Camera, Microphone } = Track.Source;

/**
 * After a gap in the network, the library takes microphone, camera and screen out of the room and sends them again. It
 * forgot them with another gap meanwhile, and as soon as one of them failed it no longer knew of the others: who pressed
 * "Unmute" then had two microphones, and "Mute" turned off one. Here all of them count as they were until they are back.
 * What the room doesn't take is turned off. Once connected.
 */
export function keepThroughGaps({ engine, localParticipant }: Room) {
  const sender = localParticipant as unknown as Sender;
  let returns = 0;
  engine.on("restarting", () => {
    returns++;
  });

  const returning = new Map<Track.Source, LocalTrackPublication>();
  const find = localParticipant.getTrackPublication.bind(localParticipant);
  localParticipant.getTrackPublication = (source) => find(source) ?? returning.get(source);

  sender.republishAllTracks = async () => {
    while (sender.republishPromise) await sender.republishPromise;
    sender.republishPromise = sendAll().finally(() => {
      sender.republishPromise = undefined;
    });
    await sender.republishPromise;
  };

  async function sendAll() {
    await Promise.all([...localParticipant.trackPublications.values()].map(sendAgain));
    if (engine.isClosed) throw new Error("The call is over"); // or what waits would still be turned on
  }

  async function sendAgain(publication: LocalTrackPublication) {
    const { track, source, options } = publication;
    if (!track) return;
    const thisReturn = returns;
    // The library takes the track out of the publication.
    returning.set(source, Object.create(publication, { track: { value: track } }));
    try {
      await localParticipant.unpublishTrack(track, false);
      if ([Camera, Microphone].includes(source) && !track.isMuted && !track.isStopped) {
        await track.restartTrack(); // it may have stood still, as while a computer slept
        if (track.isMuted) track.mediaStreamTrack.stop();
      }
      await sender.publishOrRepublishTrack(track, options, true);
      returning.delete(source);
      if (track.isMuted) track.emit(TrackEvent.Muted, track); // perhaps only since the room was asked to take it
    } catch {
      returning.delete(source);
      if (returns === thisReturn || track.isStopped) {
        track.stop();
        release(track.mediaStreamTrack);
        localParticipant.emit(ParticipantEvent.LocalTrackUnpublished, publication);
        return;
      }
      // For the next return.
      publication.setTrack(track);
      localParticipant.trackPublications.set(publication.trackSid, publication);
      localParticipant.emit(ParticipantEvent.LocalTrackPublished, publication);
    }
  }

  // The library turns nothing off until everything is sent again: whoever had pressed "Mute" was still heard. And it
  // waits for one return alone: with the next one due, a screen went on being captured after "Stop".
  const turn = sender.setTrackEnabled.bind(localParticipant);
  sender.setTrackEnabled = async (source, isOn, ...more) => {
    if (!isOn) void mute(source);
    while (sender.republishPromise) await sender.republishPromise;
    return turn(source, isOn, ...more);
  };

  async function mute(source: Track.Source) {
    const publication = localParticipant.getTrackPublication(source);
    await publication?.mute();
    // Nobody else says so while it is on its way.
    if (publication && returning.has(source)) localParticipant.emit(ParticipantEvent.TrackMuted, publication);
  }
}
