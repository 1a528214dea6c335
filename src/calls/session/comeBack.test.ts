/*
 * Plays the retry delays through, with the random part at both ends of its range.
 */
import { expect, test, vi } from "vitest";
import { comeBack } from "./comeBack";

test.each([0, 0.999])("whoever has a network again after 25 s is back in the call in time", (luck) => {
  vi.spyOn(Math, "random").mockReturnValue(luck);
  const tries: number[] = [];
  for (let elapsedMs = 0; ; tries.push(elapsedMs)) {
    const delay = comeBack.nextRetryDelayInMs({ elapsedMs, retryCount: tries.length });
    if (delay === null) break;
    elapsedMs += delay;
  }
  // At the slow end the pause settles near 1.4 s, so three seconds still hold two tries.
  const inTime = tries.filter((at) => at > 25_000 && at < 28_000);
  expect(inTime.length).toBeGreaterThanOrEqual(2); // the first only hears that it has to join anew
  expect(tries.at(-1)).toBeLessThan(32_000);
});
