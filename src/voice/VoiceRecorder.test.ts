import { beforeEach, expect, test, vi } from "vitest";
import { fileExists } from "../media-pipeline/staging";
import { writeFile } from "../media-pipeline/testing/files";
import type { Microphone } from "../platform/soundContracts";
import { useAskStore } from "../ui/ask";
import { useToastStore } from "../ui/toast";
import { onSilence } from "./silence";
import { type VoiceNote, VoiceRecorder } from "./VoiceRecorder";

let uri: string;
/** How many recordings run, whether their microphone is gone, and whether the next stop fails. */
let running: number;
let isOver: boolean;
let isBroken: boolean;
let answer: PromiseWithResolvers<{ granted: boolean }>;
const send = vi.fn<(note: VoiceNote) => Promise<boolean>>();
let recorder: VoiceRecorder;

const microphone: Microphone = {
  read: async () => ({ granted: false }),
  request: () => answer.promise,
  async record() {
    await new Promise((resolve) => setTimeout(resolve, 100));
    running += 1;
    const startedAt = Date.now();
    return {
      status: () => ({ durationMs: Date.now() - startedAt, level: -25, isOver }),
      async stop() {
        running -= 1;
        if (isBroken) throw new Error("No file");
        return uri;
      },
    };
  },
};

beforeEach(async () => {
  uri = await writeFile("cache/Audio/note.m4a", "sound");
  running = 0;
  isOver = false;
  isBroken = false;
  answer = Promise.withResolvers();
  answer.resolve({ granted: true });
  send.mockReset().mockResolvedValue(true);
  useToastStore.getState().hide();
  useAskStore.setState({ asked: [] });
  vi.useFakeTimers();
  recorder = new VoiceRecorder({ microphone, haptics: { play() {} }, send });
  return () => vi.useRealTimers();
});

const mode = () => recorder.state.getState().mode;
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
async function hold(ms: number) {
  void recorder.start();
  await pass(100 + ms);
}
/** What has to be true whenever a recording is over. */
const leftovers = () => ({ running, isKept: fileExists(uri), message: useToastStore.getState().message });
const NOTHING = { running: 0, isKept: false, message: null };

test.each([
  ["lifted", () => recorder.release()],
  ["taps again", () => recorder.tap()],
])("what was held long enough goes out when the finger %s", async (_how, end) => {
  await hold(4000);
  end();
  await pass(0);
  expect(send).toHaveBeenCalledWith({ uri, durationMs: 4000, waveform: Array(40).fill(1) });
  expect([mode(), running]).toEqual(["idle", 0]);
});

test("what is heard falls silent before the microphone is on, and not for one that is refused", async () => {
  const heard: number[] = [];
  const stop = onSilence(() => heard.push(running));
  answer = Promise.withResolvers();
  answer.resolve({ granted: false });
  await hold(0);
  expect(heard).toEqual([]);
  answer = Promise.withResolvers();
  answer.resolve({ granted: true });
  await hold(0);
  expect(heard).toEqual([0]);
  stop();
});

test.each([
  ["a mere moment", async () => recorder.release(), 799],
  ["a slide to the left", async () => recorder.slideTo(-110, 0), 2000],
  [
    "a slide as short as a tap, while the microphone opens",
    async () => {
      recorder.slideTo(-110, 0);
      recorder.lock();
    },
    -50,
  ],
  [
    "leaving while it runs",
    async () => {
      recorder.lock();
      recorder.leave();
    },
    2000,
  ],
  [
    "leaving before it was listened to",
    async () => {
      await recorder.stopForReview();
      recorder.leave();
    },
    2000,
  ],
  [
    "sending and leaving with a question open",
    async () => {
      send.mockReturnValue(new Promise(() => {}));
      recorder.release();
      await pass(0);
      recorder.leave();
    },
    2000,
  ],
])("%s leaves no sound and no file", async (_what, end, ms) => {
  await hold(ms);
  await end();
  await pass(1000);
  expect([mode(), leftovers()]).toEqual(["idle", NOTHING]);
});

test("a finger that lifts while the system asks never turns the microphone on, and the next one can", async () => {
  answer = Promise.withResolvers();
  await hold(1000);
  recorder.release();
  answer.resolve({ granted: true });
  await pass(1000);
  expect([mode(), running, send.mock.calls]).toEqual(["idle", 0, []]);
  await hold(1000);
  expect([mode(), running]).toEqual(["holding", 1]);
});

test("a refusal is explained, and the button stays alive", async () => {
  answer = Promise.withResolvers();
  answer.resolve({ granted: false });
  await hold(0);
  expect(useAskStore.getState().asked.map(({ question }) => question.title)).toEqual(["Microphone needed"]);
  answer = Promise.withResolvers();
  answer.resolve({ granted: true });
  recorder.tap();
  await pass(100);
  expect(mode()).toBe("holding");
});

test("locked, it goes on without the finger; covered, it waits to be listened to", async () => {
  await hold(500);
  recorder.slideTo(-20, -64);
  recorder.release();
  await pass(1500);
  expect([mode(), running]).toEqual(["locked", 1]);
  await recorder.stopForReview();
  expect([mode(), running, recorder.state.getState().note]).toMatchObject([
    "review",
    0,
    { durationMs: 2000 },
  ]);
  await recorder.send();
  expect([mode(), send.mock.calls.length]).toEqual(["idle", 1]);
});

test("when the microphone is taken away, what was said until then waits to be listened to", async () => {
  await hold(2000);
  isOver = true;
  await pass(100);
  expect([mode(), running]).toEqual(["review", 0]);
});

test("who sends while it is still being stopped sends it once", async () => {
  await hold(1000);
  void recorder.stopForReview();
  void recorder.send();
  await pass(0);
  expect([mode(), send.mock.calls.length]).toEqual(["idle", 1]);
});

test.each([
  ["sent", () => recorder.send()],
  ["stopped", () => recorder.stopForReview()],
])("a recording that fails when it is %s says so", async (_when, end) => {
  await hold(1000);
  isBroken = true;
  await end();
  expect([mode(), useToastStore.getState().message]).toEqual(["idle", "Something went wrong"]);
});

test.each([
  ["is held back", async () => false],
  ["finds no room", () => Promise.reject(new Error("The disk is full"))],
])("a note that %s can be sent again", async (_what, fail) => {
  await hold(1000);
  send.mockImplementationOnce(fail);
  await recorder.send();
  expect([mode(), fileExists(uri)]).toEqual(["review", true]);
  await recorder.send();
  expect([mode(), send.mock.calls.length]).toEqual(["idle", 2]);
});
