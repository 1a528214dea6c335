/*
 * Runs keepThroughGaps on a Room that isn't connected: tracks and publications are plain objects
 * put straight into the participant's map, and the library's own sending and unpublishing are
 * replaced where a test gets that far. Each test holds one way back open and asks for something
 * else meanwhile: muting, a second way back or an end to sharing.
 */
import { type LocalTrackPublication, ParticipantEvent, Room, Track } from "livekit-client";
import { expect, test, vi } from "vitest";
import { keepThroughGaps } from "./keepThroughGaps";

test("who mutes while the way back into the room still takes time is muted at once", async () => {
  const room = new Room();
  const { localParticipant } = room;
  const microphone = { source: Track.Source.Microphone, mute: vi.fn() };
  localParticipant.trackPublications.set("TR", microphone as unknown as LocalTrackPublication);
  // It stays pending, so setTrackEnabled keeps waiting and the library's own muting can't be what
  // the last line sees.
  Object.assign(localParticipant, { republishPromise: new Promise(() => {}) }); // the camera isn't sent yet
  keepThroughGaps(room);
  void localParticipant.setMicrophoneEnabled(true);
  expect(microphone.mute).not.toHaveBeenCalled();
  // Not awaited: an async function runs up to its first await within the call, and mute is reached
  // by then.
  void localParticipant.setMicrophoneEnabled(false);
  expect(microphone.mute).toHaveBeenCalled();
});

test("a camera starts again for a second way back, but not once the call has ended meanwhile", async () => {
  for (const hasEnded of [false, true]) {
    const room = new Room();
    const { localParticipant } = room;
    const engine = room.engine as unknown as { isClosed: boolean; emit(event: string): void };
    // sendAll throws once the engine is closed.
    vi.spyOn(engine, "isClosed", "get").mockReturnValue(false);
    const camera = {
      ...{ kind: "video", source: Track.Source.Camera, isLocal: true, mediaStreamTrack: {} },
      ...{ isMuted: false, isStopped: false, restartTrack: vi.fn(async () => {}) },
      stop: () => Object.assign(camera, { isStopped: true }),
    };
    const publication = { source: camera.source, trackSid: "TR", track: camera, setTrack() {} };
    localParticipant.trackPublications.set("TR", publication as unknown as LocalTrackPublication);
    const sending = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    const answers = sending.map(({ promise }) => promise);
    Object.assign(localParticipant, {
      publishOrRepublishTrack: () => answers.shift(),
      async unpublishTrack() {
        localParticipant.trackPublications.delete("TR");
        localParticipant.emit(ParticipantEvent.LocalTrackUnpublished, publication as never);
      },
    });
    keepThroughGaps(room);

    const returns = [localParticipant.republishAllTracks()];
    // One answer taken means that the first sending is under way and has noted its count of
    // returns.
    await vi.waitFor(() => expect(answers).toHaveLength(1));
    // Raises that count, so the failure below puts the publication back into the map for the
    // second return.
    engine.emit("restarting");
    returns.push(localParticipant.republishAllTracks());
    // A stopped track isn't put back despite the raised count: the second return finds nothing to
    // send, and one answer stays unused.
    if (hasEnded) camera.stop();
    sending[0].reject(new Error("Another gap"));
    sending[1].resolve();
    await Promise.allSettled(returns);
    expect(camera.restartTrack).toHaveBeenCalledTimes(hasEnded ? 1 : 2);
    expect(answers).toHaveLength(hasEnded ? 1 : 0);
  }
});

test("a screen is shared no longer when that is stopped with a second way back due", async () => {
  const room = new Room();
  const { localParticipant } = room;
  const { trackPublications } = localParticipant;
  vi.spyOn(room.engine, "isClosed", "get").mockReturnValue(false);
  const screen = { source: Track.Source.ScreenShare, stop: vi.fn() };
  const publication = { source: screen.source, track: screen, async mute() {} };
  const send = async () => void trackPublications.set("TR", publication as unknown as LocalTrackPublication);
  await send();
  Object.assign(localParticipant, {
    publishOrRepublishTrack: send,
    // keepThroughGaps passes false, which leaves the screen captured. The library leaves the
    // parameter out when sharing is stopped.
    async unpublishTrack(_: unknown, isOver = true) {
      if (trackPublications.delete("TR") && isOver) screen.stop();
    },
  });
  keepThroughGaps(room);
  // The second waits for the first and then sets a new promise, so setTrackEnabled has to look
  // again after its first wait.
  const returns = [localParticipant.republishAllTracks(), localParticipant.republishAllTracks()];
  await localParticipant.setScreenShareEnabled(false);
  expect(screen.stop).toHaveBeenCalled();
  await Promise.all(returns);
});
