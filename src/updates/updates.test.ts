import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { KEYS, secureStorage } from "../foundation/secureStorage";
import { setApiUrl } from "../foundation/serverAddress";
import { startAnsweringServer } from "../foundation/testing/answeringServer";
import { setAppPhase } from "../platform/appState.node";
import { appUpdates } from "../platform/appUpdates";
import { bundleIn } from "../platform/bundleIn";
import { newerBuild, useAppUpdates, watchForUpdates } from "./updates";

test.each([
  ["1.10", "1.9.5", "1.10"],
  ["1.9", "1.9.0", null],
  ["1.9.1", "1.10.0", null],
  ["2.0.0.1", "1.0.0", null],
  ["v2.0", "1.0.0", null],
  ["2.0-beta", "1.0.0", null],
  ["2", "1.0.0", null],
  [2.1, "1.0.0", null],
])("a listed %j against %j offers %j", (version, current, offered) => {
  expect(newerBuild({ android: { version } }, "android", current)).toBe(offered);
});

test.each([[null], [[]], ["text"], [{}], [{ android: null }], [{ ios: { version: "9.0" } }]])(
  "%j offers nothing",
  (list) => expect(newerBuild(list, "android", "1.0.0")).toBeNull(),
);

test("finds the script of a page", () => {
  const page =
    '<script src="/vendor.js"></script><script src="/_expo/static/js/web/index-0a9f.js" defer></script>';
  expect(bundleIn(page)).toBe("/_expo/static/js/web/index-0a9f.js");
  expect(bundleIn('<script src="/index.bundle?platform=web"></script>')).toBeNull();
});

let server: Awaited<ReturnType<typeof startAnsweringServer>>;

beforeEach(async () => {
  server = await startAnsweringServer();
  await secureStorage.set(KEYS.apiUrl, server.url); // stored, but not read yet, as at every start
  vi.useFakeTimers({ toFake: ["Date"] });
});
afterEach(async () => {
  await setApiUrl(null);
  await server.close();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("looks at the start, then at returns after a pause, also when a look failed", async () => {
  const isAvailable = vi.spyOn(appUpdates, "isAvailable").mockRejectedValueOnce(new Error("Offline"));
  vi.spyOn(appUpdates, "download").mockResolvedValue(true);
  server.answer({ status: 500 }, { status: 200, body: { android: { version: "99.0" } } });
  const comeBackAfter = (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    setAppPhase("background");
    setAppPhase("active");
    return expect.poll(() => [isAvailable.mock.calls.length, server.seen.length]);
  };

  const stop = watchForUpdates();
  await comeBackAfter(29).toEqual([1, 1]);
  expect(useAppUpdates.getState()).toEqual({ ready: false, build: null });
  isAvailable.mockResolvedValue(true);
  await comeBackAfter(1).toEqual([2, 1]);
  await comeBackAfter(6 * 60).toEqual([3, 2]);
  await expect.poll(useAppUpdates.getState).toEqual({
    ready: true,
    build: { version: "99.0", url: `${server.url}/download/android` },
  });
  stop();
  await comeBackAfter(12 * 60).toEqual([3, 2]);
});
