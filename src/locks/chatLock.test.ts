/*
 * Checks how chats are locked, opened and closed again, and how the list of locks reaches the
 * service. Each test runs with `watchChatLock` active, moves the app between phases by hand, and
 * reads the result from the two stores. The service fails by default but records each list in
 * `sent`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "../foundation/endpoints";
import { usePrefsStore } from "../foundation/prefs";
import { setAppPhase } from "../platform/appState.node";
import { deviceLock } from "../platform/deviceLock";
import { useAskStore } from "../ui/ask";
import {
  openLockedChats,
  sendOwedLockedChats,
  setChatLocked,
  useChatLockStore,
  watchChatLock,
} from "./chatLock";

const isOpen = () => useChatLockStore.getState().open;
const lockedChats = () => usePrefsStore.getState().lockedChats;
let sent: unknown[];
let stop: () => void;

beforeEach(() => {
  sent = [];
  vi.spyOn(api.me, "updateCurrentDevice").mockImplementation(async (body) => {
    sent.push(body.lockedChats);
    throw new Error("No network");
  });
  stop = watchChatLock();
});
afterEach(() => {
  stop();
  usePrefsStore.getState().reset();
  useChatLockStore.setState({ open: false });
  vi.restoreAllMocks();
});

// Locking a chat twice keeps its place, and unlocking one that was not locked still succeeds. Both
// send the list again, which makes five sends for five calls.
test("each change keeps the order of the locks and goes to the service", async () => {
  await setChatLocked("a", true);
  await setChatLocked("b", true);
  expect(await setChatLocked("a", true)).toBe(true);
  expect(lockedChats()).toEqual(["a", "b"]);
  await setChatLocked("a", false);
  expect(await setChatLocked("c", false)).toBe(true);
  // Sending goes on after `setChatLocked` has answered, so the lists have to be waited for.
  await vi.waitFor(() => expect(sent).toEqual([["a"], ["a", "b"], ["a", "b"], ["b"], ["b"]]));
});

test("the service ends up with the last list, though an answer is late and another is lost", async () => {
  const late = Promise.withResolvers<void>();
  const update = vi.mocked(api.me.updateCurrentDevice).mockImplementationOnce(() => late.promise);
  await setChatLocked("a", true);
  await setChatLocked("b", true);
  // The second list waits until the first call is over. It is read only when its turn comes, so it
  // holds both chats.
  expect(update).toHaveBeenCalledTimes(1);
  late.resolve();
  await vi.waitFor(() => expect(sent).toEqual([["a", "b"]])); // lost
  // A resend does nothing until the failure has been noted, which happens a little after the call,
  // hence the repeated tries.
  await vi.waitFor(() => {
    sendOwedLockedChats();
    expect(sent).toEqual([
      ["a", "b"],
      ["a", "b"],
    ]);
  });
});

test("what was just locked stays open until the person leaves the app", async () => {
  await setChatLocked("a", true);
  setAppPhase("inactive");
  // Locking opened the locked chats, since the person is still reading. Only the background closes
  // them, not `inactive`.
  setAppPhase("active");
  expect(isOpen()).toBe(true);
  setAppPhase("background");
  expect(isOpen()).toBe(false);
});

test("opens to the owner alone, and the prompt itself does not close it", async () => {
  const authenticate = vi.spyOn(deviceLock, "authenticate").mockResolvedValueOnce(false);
  expect([await openLockedChats(), isOpen()]).toEqual([false, false]);
  expect([await openLockedChats(), isOpen()]).toEqual([true, true]);
  // The prompt sends the app to the background while the question is still open, so the locked
  // chats must not close.
  authenticate.mockImplementation(async () => {
    setAppPhase("background");
    return false;
  });
  // Already open, so this answers true without asking the phone. The refusal shows in the next
  // line: the lock is not set, and the chats stay open.
  expect(await openLockedChats()).toBe(true);
  expect([await setChatLocked("a", true), isOpen(), lockedChats()]).toEqual([false, true, []]);
});

test("closes for whoever left while the phone asked for its owner", async () => {
  await setChatLocked("a", true);
  vi.useFakeTimers();
  vi.spyOn(deviceLock, "authenticate").mockImplementation(async () => {
    setAppPhase("background");
    return false;
  });
  await setChatLocked("b", true);
  // 5000 ms after a refusal is more than the 1000 ms allowed for the way back, so the person
  // counts as having left and the return closes the chats.
  await vi.advanceTimersByTimeAsync(5000);
  setAppPhase("active");
  vi.useRealTimers();
  expect(isOpen()).toBe(false);
});

test("a phone without a lock says why a chat can't be locked", async () => {
  vi.spyOn(deviceLock, "isSetUp").mockResolvedValue(false);
  // Not awaited yet: it only finishes once the notice has been answered below.
  const result = setChatLocked("a", true);
  await vi.waitFor(() => expect(useAskStore.getState().asked[0].question.title).toBe("No screen lock"));
  useAskStore.getState().asked[0].answer("ok");
  expect([await result, lockedChats()]).toEqual([false, []]);
  // Unlocking skips the check for a screen lock, so a chat does not stay locked on a phone that no
  // longer has one.
  expect(await setChatLocked("a", false)).toBe(true);
});
