import { type LocalTrackPublication, Room, Track } from "livekit-client";
import { expect, test, vi } from "vitest";
import { keepThroughGaps } from "./keepThroughGaps";

test("who mutes while the way back into the room still takes time is muted at once", async () => {
  const room = new Room();
  const { localParticipant } = room;
  const microphone = { source: Track.Source.Microphone, mute: vi.fn() };
  localParticipant.trackPublications.set("TR", microphone as unknown as LocalTrackPublication);
  Object.assign(localParticipant, { republishPromise: new Promise(() => {}) }); // the camera isn't sent yet
  keepThroughGaps(room);
  void localParticipant.setMicrophoneEnabled(true);
  expect(microphone.mute).not.toHaveBeenCalled();
  void localParticipant.setMicrophoneEnabled(false);
  expect(microphone.mute).toHaveBeenCalled();
});
