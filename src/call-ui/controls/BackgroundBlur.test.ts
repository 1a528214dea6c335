/*
 * Runs BackgroundBlur against two event emitters that play the room and the camera track, and
 * against effects that merely write their names onto a plain object. The setup toggles the blur
 * once, so each test begins with it on. The tests then swap pictures, emit the events the class
 * listens for, and check which effects are left and that no listener stays behind.
 */
import { EventEmitter } from "node:events";
import { type Room, RoomEvent, TrackEvent } from "livekit-client";
import { beforeEach, expect, test } from "vitest";
import { BackgroundBlur } from "./BackgroundBlur";

interface Picture {
  readyState: "live" | "ended";
  effects: readonly string[];
}
const picture = (): Picture => ({ readyState: "live", effects: [] });

let camera: EventEmitter & { mediaStreamTrack: Picture };
let room: EventEmitter & { localParticipant: object };
/**
 * Filled when the blur is turned on, since that is when the class hands over its error listener.
 */
let fail: () => void;
let refuses: boolean;
let blur: BackgroundBlur;

beforeEach(() => {
  camera = Object.assign(new EventEmitter(), { mediaStreamTrack: picture() });
  room = Object.assign(new EventEmitter(), {
    localParticipant: { getTrackPublication: () => ({ track: camera }) },
  });
  refuses = false;
  blur = new BackgroundBlur(room as unknown as Room, {
    onError(listener) {
      fail = listener;
      return () => {};
    },
    apply(track, effects) {
      if (refuses) throw new Error("No room for it");
      (track as unknown as Picture).effects = effects;
    },
  });
  blur.toggle();
});

test("each new picture of the camera is blurred, until somebody wants it no longer", () => {
  const [first, flipped, anew] = [camera.mediaStreamTrack, picture(), picture()];
  expect(first.effects).toEqual(["tolvex-blur"]);
  camera.mediaStreamTrack = flipped;
  camera.emit(TrackEvent.Restarted);
  expect(flipped.effects).toEqual(["tolvex-blur"]);
  // The publication's getter reads this variable at each call, so a new value here is enough to
  // play another track.
  camera = Object.assign(new EventEmitter(), { mediaStreamTrack: anew });
  room.emit(RoomEvent.LocalTrackPublished);
  expect(anew.effects).toEqual(["tolvex-blur"]);
  blur.toggle();
  expect([anew.effects, room.eventNames(), camera.eventNames()]).toEqual([[], [], []]);
});

test.each([
  ["the phone gives up", () => fail()],
  ["the call ends", () => room.emit(RoomEvent.Disconnected)],
  [
    "a new picture can't be blurred",
    () => {
      // Even taking the blur off the old picture throws now, and the switch must still end up off.
      refuses = true;
      camera.mediaStreamTrack = picture();
      camera.emit(TrackEvent.Restarted);
    },
  ],
])("it switches itself off when %s, and says so", (_what, happen) => {
  let told = 0;
  blur.subscribe(() => told++);
  happen();
  expect([blur.read(), told, room.eventNames()]).toEqual([false, 1, []]);
});
