import { expect, test, vi } from "vitest";
import { ApiError } from "../../foundation/api";
import { handleBackgroundPoint } from "./backgroundTask";
import { SharingPausedError } from "./sendPosition";
import { lastShareEnd, parseShareWindow, routePoint, type ShareWindow } from "./shareWindow";

const NOW = 1_000_000;
const share = (until: number | null, conversationId = "chat") => ({
  ...{ conversationId, until, keyId: "id", key: "key", signingPublic: "public", signingSecret: "secret" },
});
const window = (more: Partial<ShareWindow> = {}): ShareWindow => ({
  ...{ until: null, savedAt: 0, plain: false, sealed: [share(null)], userId: "me", deviceId: "phone" },
  ...more,
});

test.each<[what: string, window: ShareWindow | null, plain: boolean, sealed: number]>([
  ["no window", null, false, 0],
  ["a sealed share", window(), false, 1],
  ["one that is over beside one that isn't", window({ sealed: [share(NOW), share(NOW + 1)] }), false, 1],
  ["all of them over", window({ plain: true, until: NOW }), false, 0],
  ["both kinds", window({ plain: true }), true, 1],
  [
    "a share in the clear that ended before the sealed one",
    window({ plain: true, plainUntil: NOW }),
    false,
    1,
  ],
  ["a window without its device", window({ deviceId: undefined }), false, 0],
  ["a window that doesn't say", window({ plain: undefined }), false, 1],
])("what goes out with %s", (_, given, plain, sealed) => {
  const route = routePoint(given, NOW);
  expect([route.plain, route.sealed.length]).toEqual([plain, sealed]);
});

test("of a damaged window only whole shares are left", () => {
  for (const text of [null, "", "{", "[]", '{"until":"x","savedAt":1}', '{"until":null}']) {
    expect(parseShareWindow(text)).toBeNull();
  }
  const { until: _, ...endless } = share(null);
  const sealed = [share(5), { ...share(5), signingSecret: "" }, endless, null];
  const text = JSON.stringify({ ...window(), sealed, plain: "yes", other: 1 });
  expect(parseShareWindow(text)).toEqual({ ...window({ sealed: [share(5)] }), plain: undefined });
  expect([lastShareEnd([]), lastShareEnd([3, 9, 4]), lastShareEnd([3, null])]).toEqual([0, 9, null]);
});

const refusal = new SharingPausedError();
test.each<[what: string, outcome: string, stops: boolean, more: object]>([
  ["signed out", "stopped", true, { token: null }],
  ["nothing is shared", "stopped", true, { windows: [null] }],
  ["the last share is over", "stopped", true, { windows: [window({ until: NOW })] }],
  ["all is well", "sent", false, {}],
  ["the service knows of no share", "stopped", true, { error: refusal }],
  [
    "a share began meanwhile",
    "refused",
    false,
    { error: refusal, windows: [window(), window({ savedAt: NOW })] },
  ],
  ["signed out from elsewhere", "stopped", true, { error: new ApiError(401, "unauthorized", "") }],
  ["a network's login page answers", "Login", false, { error: new ApiError(401, "internal", "Login") }],
])("the task when %s: %s", async (_, outcome, stops, more) => {
  const { token, windows, error } = { token: "token", windows: [window()], error: null, ...more };
  const stopUpdates = vi.fn(async () => {});
  const shareWindow = vi.fn(async () => windows[0]);
  if (windows.length > 1)
    shareWindow.mockImplementationOnce(async () => windows[0]).mockImplementation(async () => windows[1]);
  const post = async () => {
    if (error) throw error;
  };
  const point = { lat: 1, lng: 1, recordedAt: new Date(0).toISOString() };
  const phone = { token: async () => token, shareWindow, post, stopUpdates, now: () => NOW };
  const result = await handleBackgroundPoint(point, phone).catch(({ message }) => message);
  expect([result, stopUpdates.mock.calls.length > 0]).toEqual([outcome, stops]);
});
