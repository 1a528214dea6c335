/*
 * Follows one stack of bar requests through a single test and records each style that reaches the
 * phone. The steps build on each other, because the requests live in the module and are not reset.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BarStyle } from "../platform/contracts";
import { navigationBar } from "../platform/navigationBar";
import { holdBarStyle, releaseBarStyle, updateBarStyle } from "./barStyles";

let shown: BarStyle[];

beforeEach(() => {
  shown = [];
  vi.useFakeTimers();
  vi.spyOn(navigationBar, "setStyle").mockImplementation((style) => void shown.push(style));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("the newest request wins, and the phone hears of what changes", () => {
  const app = { style: "dark" as BarStyle };
  const viewer = { style: "light" as const };
  // Equal to `viewer` in style but another object, as requests are told apart by identity.
  const sameAgain = { style: "light" as const };
  // Updates wait for a zero timeout, so the timers must run before the list is read.
  const after = (change: () => void) => {
    shown = [];
    change();
    vi.runAllTimers();
    return shown;
  };

  expect(after(() => holdBarStyle(app))).toEqual(["dark"]);
  expect(after(() => holdBarStyle(viewer))).toEqual(["light"]);
  expect(after(() => holdBarStyle(sameAgain))).toEqual([]);
  expect(after(() => releaseBarStyle(viewer))).toEqual([]);
  const recolour = () => {
    app.style = "light";
    updateBarStyle();
    app.style = "dark";
    updateBarStyle();
  };
  expect(after(recolour)).toEqual([]);
  expect(after(() => releaseBarStyle(sameAgain))).toEqual(["dark"]);
  // Both calls fall before the timer, which then finds the old style on top.
  const passBy = () => {
    holdBarStyle(viewer);
    releaseBarStyle(viewer);
  };
  expect(after(passBy)).toEqual([]);
  expect(after(() => releaseBarStyle(app))).toEqual([]);
  // Nothing was asked for in between, and others may have changed the bar.
  expect(after(() => holdBarStyle(app))).toEqual(["dark"]);
});
