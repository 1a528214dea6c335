import { beforeEach, expect, test, vi } from "vitest";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import { fileExists } from "../../media-pipeline/staging";
import { writeFile } from "../../media-pipeline/testing/files";
import type { RecordedVideo } from "../../platform/contracts";
import { useToastStore } from "../../ui/toast";
import { onSilence } from "../../voice/silence";
import { type NotePhase, NoteRecorder } from "./NoteRecorder";

const SECONDS = 1000;
const TOO_SHORT = "Too short: hold a little longer";

let film: RecordedVideo;
let thumbUri: string;
/** How the camera's recording ends. */
let recording: PromiseWithResolvers<RecordedVideo | null>;
const camera = { record: () => recording.promise, stop: () => recording.resolve(film) };
const sending = { prepare: vi.fn(), send: vi.fn() };
let phase: NotePhase;
let recorder: NoteRecorder;

beforeEach(async () => {
  film = { uri: await writeFile("cache/Camera/note.mp4", "film"), mime: "video/mp4" };
  thumbUri = await writeFile("cache/thumb.jpg", "still");
  const item: PickedMedia = { kind: "video", ...film, width: 1, height: 1, thumbUri };
  sending.prepare.mockReset().mockResolvedValue(item);
  sending.send.mockReset();
  recording = Promise.withResolvers();
  useToastStore.getState().hide();
  vi.useFakeTimers();
  recorder = new NoteRecorder(60, sending, (next) => {
    phase = next;
  });
  return () => vi.useRealTimers();
});

const message = () => useToastStore.getState().message;
const isKept = () => fileExists(film.uri);
async function filmFor(ms: number) {
  void recorder.record(camera);
  await vi.advanceTimersByTimeAsync(ms);
  recorder.stop();
  await vi.advanceTimersByTimeAsync(600);
}

test.each([
  // Sooner, the camera would lose it.
  [300, { name: "live" }, TOO_SHORT],
  [790, { name: "live" }, TOO_SHORT],
  [1600, { name: "review", durationMs: 1600 }, null],
])("stopped after %i ms", async (ms, outcome, text) => {
  await filmFor(ms);
  expect(phase).toMatchObject(outcome);
  expect([message(), isKept()]).toEqual([text, outcome.name === "review"]);
});

test("what the camera ends by itself lasts a minute, and letting go later changes nothing", async () => {
  void recorder.record(camera);
  await vi.advanceTimersByTimeAsync(60.2 * SECONDS);
  camera.stop();
  await vi.advanceTimersByTimeAsync(0);
  recorder.stop();
  await vi.runAllTimersAsync();
  expect(phase).toMatchObject({ name: "review", durationMs: 60 * SECONDS });
});

test("what is heard falls silent, and isn't recorded along", async () => {
  const pause = vi.fn();
  const stop = onSilence(pause);
  await filmFor(2 * SECONDS);
  expect(pause).toHaveBeenCalledOnce();
  stop();
});

test("a camera that fails says why, and can be tried again", async () => {
  void recorder.record(camera);
  recording.reject(new Error("The disk is full"));
  await vi.advanceTimersByTimeAsync(0);
  expect([phase.name, message()]).toEqual(["live", "Could not record the video message: The disk is full"]);
});

test("a clip that could not be sent stays, and goes with the next try", async () => {
  await filmFor(2 * SECONDS);
  sending.send.mockImplementationOnce(() => {
    throw new Error("Nothing to send");
  });
  await recorder.send();
  expect([phase.name, message(), isKept(), fileExists(thumbUri)]).toEqual([
    ...["review", "Nothing to send", true, false],
  ]);
  await recorder.send();
  expect([phase.name, recorder.leave(), isKept()]).toEqual(["sent", true, true]);
});

test.each([
  ["in the middle of filming", async () => void recorder.record(camera)],
  ["with a clip to look at", () => filmFor(2 * SECONDS)],
  [
    "while it gets ready to be sent",
    async () => {
      await filmFor(2 * SECONDS);
      const item = await sending.prepare();
      sending.prepare.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 100, item)));
      void recorder.send();
    },
  ],
])("whoever leaves %s sends nothing and leaves no file", async (_when, begin) => {
  await begin();
  expect(recorder.leave()).toBe(false);
  await vi.advanceTimersByTimeAsync(SECONDS);
  expect([isKept(), message(), sending.send.mock.calls]).toEqual([false, null, []]);
  if (sending.prepare.mock.calls.length > 0) expect(fileExists(thumbUri)).toBe(false);
});
