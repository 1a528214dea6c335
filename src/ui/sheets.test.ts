/*
 * Checks the wait for closing sheets, with the count of them shared through the module. Each exit
 * begun here must also be ended, or later waits would hang.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { beginSheetExit, whenSheetsSettled } from "./sheets";

beforeEach(() => {
  // Frames become timers, so they keep their order with the other timeouts here.
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => setTimeout(callback, 0));
  return () => vi.unstubAllGlobals();
});

test("waiters go on in their order, once the last closing sheet has gone", async () => {
  const wentOn: string[] = [];
  const first = whenSheetsSettled().then(() => wentOn.push("first"));
  // Told to close in the same step: it counts although the wait began before.
  const endOne = beginSheetExit();
  const second = whenSheetsSettled().then(() => wentOn.push("second"));
  const endOther = beginSheetExit();

  await pause();
  endOne();
  // The repeated call must not count: two sheets less two would be zero and let the waiters go too
  // early.
  endOne();
  await pause();
  expect(wentOn).toEqual([]);

  endOther();
  await Promise.all([first, second]);
  expect(wentOn).toEqual(["first", "second"]);
  await whenSheetsSettled();
});

test("a sheet that is drawn again only after the next frame is waited for too", async () => {
  let hasGone = false;
  const settled = whenSheetsSettled().then(() => hasGone);
  // This timer fires between the two frames that are waited for. After one frame alone the count
  // would still be zero, and the answer `false`.
  setTimeout(() => {
    const end = beginSheetExit();
    setTimeout(() => {
      hasGone = true;
      end();
    }, 10);
  }, 0);
  expect(await settled).toBe(true);
});

function pause() {
  return new Promise((resolve) => setTimeout(resolve, 10));
}
