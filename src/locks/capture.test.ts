/*
 * Counts calls to the phone while two holders overlap: one `prevent` for the first, one `allow`
 * after the last. Releasing twice counts once, and since both calls reject, a failure must not
 * disturb the count.
 */
import { expect, test, vi } from "vitest";
import { screenCapture } from "../platform/screenCapture";
import { holdScreenCapture } from "./capture";

test("the block lasts until its last holder lets go, whatever the phone answers", () => {
  const prevent = vi.spyOn(screenCapture, "prevent").mockRejectedValue(new Error("No activity"));
  const allow = vi.spyOn(screenCapture, "allow").mockRejectedValue(new Error("No activity"));
  const calls = () => [prevent.mock.calls.length, allow.mock.calls.length];

  const releasePreference = holdScreenCapture();
  const releaseViewer = holdScreenCapture();
  releaseViewer();
  releaseViewer();
  expect(calls()).toEqual([1, 0]);
  releasePreference();
  expect(calls()).toEqual([1, 1]);
  holdScreenCapture()();
  expect(calls()).toEqual([2, 2]);
  expect(prevent).toHaveBeenCalledWith("tolvex");
});
