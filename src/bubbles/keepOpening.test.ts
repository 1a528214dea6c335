/*
 * Runs `keepOpening` on a fake clock, with openers handed in by the tests, to check when it tries
 * again and when it falls silent.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { setAppPhase } from "../platform/appState.node";
import { keepOpening } from "./keepOpening";

const BLOB = { blobId: "a", mime: "image/jpeg", key: "k", nonce: "n" };

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test("tries again after 3, 10 and 30 seconds, then when the person comes back", async () => {
  const triedAt: number[] = [];
  const start = Date.now();
  const onResult = vi.fn();
  keepOpening(BLOB, onResult, async () => {
    triedAt.push((Date.now() - start) / 1000);
    throw new Error("offline");
  });
  await vi.advanceTimersByTimeAsync(600_000);
  // Each delay counts from the failure before it: 3, then 3 + 10 = 13, then 13 + 30 = 43.
  expect(triedAt).toEqual([0, 3, 13, 43]);
  expect(onResult).toHaveBeenLastCalledWith({ uri: null, failed: true });
  setAppPhase("active");
  // The attempt calls its opener before it first waits, so the fifth entry is there without moving
  // the clock.
  expect(triedAt).toHaveLength(5);
});

test("says nothing more once the view has gone", async () => {
  const opening = Promise.withResolvers<string>();
  const onResult = vi.fn();
  const stop = keepOpening(BLOB, onResult, () => opening.promise);
  stop();
  opening.resolve("cache/a.jpg");
  await vi.runAllTimersAsync();
  expect(onResult).not.toHaveBeenCalled();
});
