/*
 * Checks when the small window may open, which shape it gets and what its buttons do. The platform
 * is replaced by an object that keeps the last settings in shown and the button listener in press,
 * so a test can read the one and call the other. The clock is fake, because both the release after
 * a prompt and the double tap depend on time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SmallWindow, SmallWindowSettings } from "../../platform/smallWindowContract";
import { heldForPrompt, holdPictureInPicture, onWindowAction, setPictureInPicture } from "./pictureInPicture";
import { pipArmed, pipAspect } from "./pipRules";

/**
 * The mock's factory is moved above the imports, so what it returns must be hoisted as well.
 */
const platform = vi.hoisted(() => ({ smallWindow: null as Partial<SmallWindow> | null }));
vi.mock("../../platform/smallWindow", () => platform);

let shown: SmallWindowSettings;
let press: Parameters<SmallWindow["onAction"]>[0];

beforeEach(() => {
  vi.useFakeTimers();
  platform.smallWindow = {
    prepare(settings) {
      shown = settings;
    },
    onAction(listener) {
      press = listener;
      return () => {};
    },
  };
  // The module keeps its settings from test to test, so each one starts by sending these anew.
  setPictureInPicture({ enabled: true, width: 9, height: 16, muted: false });
});
afterEach(() => vi.useRealTimers());

const ready = { android: true, connected: true, isVideo: true, hasVideo: true, appActive: true };
const here = { everyLeave: false, onCallScreen: false };

test.each([
  ["any page, from Android 12 on", here, true],
  ["another page, before that", { everyLeave: true }, false],
  ["the call's page, before that", { everyLeave: true, onCallScreen: true }, true],
  ["a voice call", { isVideo: false }, false],
  ["a call in which nobody is seen", { hasVideo: false }, false],
  ["a call that isn't connected", { connected: false }, false],
  ["the background", { appActive: false }, false],
  ["a phone without such windows", { android: false }, false],
])("whoever leaves from %s", (_place, state, isArmed) => {
  // The case comes last in the spread, so it overrides the two defaults.
  expect(pipArmed({ ...ready, ...here, ...state })).toBe(isArmed);
});

// The width is per 1000 of height: 300 by 400 gives 750, while 100 by 300 would give 333 and is
// raised to 419, and 300 by 100 would give 3000 and is cut to 2390. Without a height there is no
// ratio, so 9 by 16 is used.
test.each([
  [{ width: 300, height: 400 }, 750, 1000],
  [{ width: 1920, height: 1080 }, 1778, 1000],
  [{ width: 100, height: 300 }, 419, 1000],
  [{ width: 300, height: 100 }, 2390, 1000],
  [{ width: 640, height: 0 }, 9, 16],
  [null, 9, 16],
])("a picture of %j has a window of %i by %i", (picture, width, height) => {
  expect(pipAspect(picture)).toEqual({ width, height });
});

test("while the system asks something, nobody leaves the app", async () => {
  const release = holdPictureInPicture();
  // Two holds are active now. The prompt's error is passed on to whoever called, so it has to be
  // caught here.
  const refused = heldForPrompt(() => Promise.reject(new Error("No"))).catch(() => {});
  expect(shown.enabled).toBe(false);
  release();
  release(); // works once
  // The 800 ms begin only once the prompt has settled; moving the clock before that would miss the
  // timer.
  await refused;
  vi.advanceTimersByTime(790);
  expect(shown.enabled).toBe(false);
  vi.advanceTimersByTime(10);
  expect(shown).toMatchObject({ enabled: true, width: 9, height: 16 });
});

test("the second of two taps on its microphone mutes, whatever the first one did", () => {
  const actions: string[] = [];
  onWindowAction((action) => actions.push(action));
  // The taps come at 0, 200 and 1200 ms. The second is within 300 ms of the first and becomes
  // mute, the third is 1000 ms after the second and counts as a first tap again.
  for (const pause of [200, 1000]) {
    press("microphone");
    vi.advanceTimersByTime(pause);
  }
  press("microphone");
  press("hangUp");
  expect(actions).toEqual(["microphone", "mute", "microphone", "hangUp"]);
});
