/*
 * Checks the queue of prompts. Its tail lives in the module and outlasts a test, so each test must
 * let its prompts finish, or those of the next would wait forever.
 */
import { expect, test, vi } from "vitest";
import { askIfNeeded, oneAtATime } from "./prompts";

test("two screens that ask for the same permission show one prompt", async () => {
  let permission = { granted: false };
  const read = async () => permission;
  const request = vi.fn(async () => {
    permission = { granted: true };
    return permission;
  });

  // Both first reads see `false` and both callers queue; the second reads again at its turn and
  // finds the permission granted.
  const answers = await Promise.all([askIfNeeded(read, request), askIfNeeded(read, request)]);

  expect(answers).toEqual([{ granted: true }, { granted: true }]);
  expect(request).toHaveBeenCalledTimes(1);
});

test("a failed prompt tells its own caller and lets the next one run", async () => {
  const failed = oneAtATime(() => Promise.reject(new Error("No screen to ask on")));
  const next = oneAtATime(() => "asked");
  await expect(failed).rejects.toThrow("No screen to ask on");
  await expect(next).resolves.toBe("asked");
});

test("a permission that is there is answered while another prompt is on screen", async () => {
  let close = () => {};
  const open = oneAtATime(() => new Promise<void>((resolve) => (close = resolve)));
  const granted = { granted: true };
  await expect(askIfNeeded(async () => granted, vi.fn())).resolves.toBe(granted);
  // `close` gets the real resolver only when the queued task starts, which has happened during the
  // await above. Before that it does nothing, and `open` would never end.
  close();
  await open;
});
