/*
 * Plays through the app lock with a fake clock and a phone whose prompts are answered by hand.
 * `start` sets the preferences and begins watching, `startOpen` also answers the first prompt, and
 * `leaveFor` sends the app away and back. `state` sums up the lock store in one word. Stores
 * outlive a test, so what one leaves behind is put back after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { usePrefsStore } from "../foundation/prefs";
import { setAppPhase } from "../platform/appState.node";
import { deviceLock } from "../platform/deviceLock";
import { formatLockDelay, startAppLock, unlockWithDevice } from "./appLock";
import { confirmOwner } from "./confirmOwner";
import { useLockStore } from "./lockStore";

const MINUTES = 60_000;

/** The phone's prompts, waiting for their owner. */
let prompts: { text: string; answer(isOwner: boolean): Promise<void> }[];
let stop: () => void;

beforeEach(() => {
  prompts = [];
  // Also replaces `Date`, so advancing the timers lengthens an absence without waiting.
  vi.useFakeTimers();
  vi.spyOn(deviceLock, "authenticate").mockImplementation(
    (text) =>
      new Promise((resolve) => {
        const answer = async (isOwner: boolean) => {
          resolve(isOwner);
          // Lets the promises that wait for the answer run, so the store is up to date once
          // `answer` has been awaited.
          await vi.advanceTimersByTimeAsync(0);
        };
        prompts.push({ text, answer });
      }),
  );
});
afterEach(() => {
  stop();
  // Some tests end with a prompt still unanswered. Left at true, this would turn away the next
  // test's questions and hold back its absences.
  useLockStore.setState({ authenticating: false });
  usePrefsStore.getState().reset();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function state() {
  const { locked, covered } = useLockStore.getState();
  // A lock without a cover would leave the app visible, so it gets a word that no test expects.
  if (locked) return covered ? "locked" : "impossible";
  return covered ? "covered" : "open";
}

async function start({ appLock = true, lockAfterSeconds = 300 } = {}) {
  usePrefsStore.setState({ appLock, lockAfterSeconds });
  stop = startAppLock();
  // Gives the first question time to reach the phone, so its prompt is in `prompts` when the test
  // goes on.
  await vi.advanceTimersByTimeAsync(0);
}

async function startOpen(prefs = {}) {
  await start(prefs);
  // Taken out of the list, so later counts include only prompts that came after opening. Needs
  // `appLock` to be on, or there is no prompt to answer.
  await prompts.pop()!.answer(true);
}

async function leaveFor(ms: number) {
  setAppPhase("inactive");
  setAppPhase("background");
  // The cover must be up before the app is away, not just on its return.
  expect(state()).not.toBe("open");
  await vi.advanceTimersByTimeAsync(ms);
  setAppPhase("active");
  await vi.advanceTimersByTimeAsync(0);
}

test("opens behind the lock, and stays shut until the owner comes", async () => {
  await start();
  expect(state()).toBe("locked");
  expect(prompts).toHaveLength(1);
  // While one question is open, others are answered with false and add no prompt.
  expect(await unlockWithDevice()).toBe(false);
  expect(await confirmOwner("Lock this chat")).toBe(false);
  expect(prompts).toHaveLength(1);

  await prompts[0].answer(false);
  expect([state(), useLockStore.getState().authenticating]).toEqual(["locked", false]);
  void unlockWithDevice();
  await vi.advanceTimersByTimeAsync(0);
  await prompts[1].answer(true);
  expect(state()).toBe("open");
});

// The limit itself locks: 299,999 ms is less than 300 × 1000 and opens, 300,000 ms locks. With a
// delay of 0, even an absence of 0 ms is enough.
test.each([
  [300, 5 * MINUTES - 1, "open"],
  [300, 5 * MINUTES, "locked"],
  [0, 0, "locked"],
])("with a delay of %i s, an absence of %i ms leaves it %s", async (lockAfterSeconds, absence, expected) => {
  await startOpen({ lockAfterSeconds });
  await leaveFor(absence);
  expect(state()).toBe(expected);
  expect(prompts).toHaveLength(expected === "locked" ? 1 : 0);
});

test("an absence does not get shorter by setting the phone's clock back", async () => {
  await startOpen();
  setAppPhase("background");
  await vi.advanceTimersByTimeAsync(5 * MINUTES);
  // By the clock alone the absence would now be 5 − 60 = −55 minutes, which would never lock.
  vi.setSystemTime(Date.now() - 60 * MINUTES);
  setAppPhase("active");
  expect(state()).toBe("locked");
});

// Only the background counts as leaving. After `inactive` alone the absence is null, which does
// not lock even with a delay of 0.
test("a look at the recent apps covers, however long, but never locks", async () => {
  await startOpen({ lockAfterSeconds: 0 });
  setAppPhase("inactive");
  expect(state()).toBe("covered");
  await vi.advanceTimersByTimeAsync(60 * MINUTES);
  setAppPhase("active");
  expect(state()).toBe("open");
});

test("a locked app stays locked over a short absence, without asking again", async () => {
  await start();
  await prompts[0].answer(false);
  // One minute is below the delay of 300 s, so the return only takes a cover away. It neither
  // unlocks nor asks again.
  await leaveFor(MINUTES);
  expect(state()).toBe("locked");
  expect(prompts).toHaveLength(1);
});

test.each([0, 3000])("a prompt on a page that is gone %i ms later does not lock again", async (ms) => {
  await start({ lockAfterSeconds: 0 });
  setAppPhase("background");
  await vi.advanceTimersByTimeAsync(MINUTES);
  // The owner's answer counts as the moment of leaving, and they have 5000 ms to come back. Both 0
  // and 3000 ms are within that, so the absence is null despite the minute before.
  await prompts[0].answer(true);
  await vi.advanceTimersByTimeAsync(ms);
  setAppPhase("active");
  expect(state()).toBe("open");
  expect(prompts).toHaveLength(1);
});

/** Whoever presses Home while the phone asks for its owner ends the question with it. */
test.each([
  ["the person who leaves during a question", 8 * 60 * MINUTES, "locked"],
  ["the one to whom they hand the phone", 3000, "locked"],
  ["a question on a page of its own, refused", 0, "open"],
])("%s", async (_name, absence, expected) => {
  await startOpen({ lockAfterSeconds: 0 });
  void confirmOwner("Open your locked chats");
  await vi.advanceTimersByTimeAsync(0);
  setAppPhase("background");
  await vi.advanceTimersByTimeAsync(3000);
  // Nothing is covered while the question is open, since the phone itself may have sent the app
  // away. The refusal then makes the background count.
  expect(state()).toBe("open");
  await prompts.pop()!.answer(false);
  expect(state()).toBe("covered");
  // After a refusal the way back may take less than 1000 ms. At 0 ms the question alone explains
  // the absence; at 3000 ms the person counts as away since they left, and a delay of 0 locks.
  await vi.advanceTimersByTimeAsync(absence);
  setAppPhase("active");
  expect(state()).toBe(expected);
});

test("a question left open for hours guards nothing by being refused", async () => {
  await startOpen();
  void confirmOwner("Open your locked chats");
  await vi.advanceTimersByTimeAsync(0);
  setAppPhase("background");
  // The return follows the refusal at once, but 8 hours exceed the 60 s that a question may
  // explain. The absence counts from the start and passes the delay of 300 s.
  await vi.advanceTimersByTimeAsync(8 * 60 * MINUTES);
  await prompts.pop()!.answer(false);
  setAppPhase("active");
  expect(state()).toBe("locked");
});

test("the preference counts at the next return when turned on, at once when turned off", async () => {
  await start({ appLock: false });
  setAppPhase("background");
  expect(state()).toBe("open");
  setAppPhase("active");

  // Turning it on changes nothing until the next absence; turning it off below unlocks at once,
  // even with the prompt still open.
  usePrefsStore.getState().set({ appLock: true });
  expect(state()).toBe("open");
  await leaveFor(5 * MINUTES);
  expect(state()).toBe("locked");
  usePrefsStore.getState().set({ appLock: false });
  expect(state()).toBe("open");
});

test("a phone without a lock opens by itself, one that fails stays shut", async () => {
  // The first answer serves the start, the second the question on return. No lock on the phone
  // counts as the owner's consent, a failure as a refusal.
  vi.spyOn(deviceLock, "isSetUp")
    .mockResolvedValueOnce(false)
    .mockRejectedValueOnce(new Error("No activity"));
  await start();
  expect(state()).toBe("open");
  await leaveFor(5 * MINUTES);
  expect([state(), useLockStore.getState().authenticating]).toEqual(["locked", false]);
});

// Halves round up: 30 s is 0.5 and reads 1 minute, 5400 s is 1.5 and reads 2 hours. From 3600 s
// on, hours are used.
test.each([
  [0, "Immediately"],
  [30, "1 minute"],
  [60, "1 minute"],
  [90, "2 minutes"],
  [900, "15 minutes"],
  [3600, "1 hour"],
  [5400, "2 hours"],
])("%i seconds read %j", (seconds, text) => {
  expect(formatLockDelay(seconds)).toBe(text);
});
