/*
 * Checks that starts and stops of call sound keep their order against a pretend phone that
 * switches late. Its start is ignored while the sound still runs, so a start that didn't wait for
 * the end would leave silence.
 */
import { expect, test, vi } from "vitest";
import { callAudio, restartCallAudio } from "./callAudio";

/** As on Android: both take effect later, and what still runs isn't started. */
const phone = vi.hoisted(() => ({ isOn: false }));
vi.mock("@livekit/react-native", () => ({
  AndroidAudioTypePresets: {},
  AudioSession: {
    async configureAudio() {},
    async startAudioSession() {
      if (!phone.isOn) setImmediate(() => (phone.isOn = true));
    },
    async stopAudioSession() {
      setImmediate(() => (phone.isOn = false));
    },
    getAudioOutputs: () =>
      new Promise((resolve) => setImmediate(() => resolve(phone.isOn ? ["earpiece"] : []))),
  },
}));
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

test("a call that follows at once keeps its sound, and none stays on after the last", async () => {
  await callAudio.start("voice");
  await settled();
  // Not awaited on purpose: the next start has to line up behind it.
  callAudio.stop();
  await callAudio.start("voice");
  await settled();
  expect(phone.isOn).toBe(true);
  await restartCallAudio();
  await settled();
  expect(phone.isOn).toBe(true);
  // Here the start is left unawaited, and the stop must still come last.
  callAudio.start("video");
  await callAudio.stop();
  await settled();
  expect(phone.isOn).toBe(false);
});
