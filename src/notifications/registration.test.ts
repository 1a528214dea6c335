/*
 * Calls `registerForPush` with the endpoint spied on, and checks what the service is told and how
 * often the person is asked. Phone and spy start anew before each test, but the module's
 * `wasRefused` doesn't: once the second test has set it, no later call in this file asks.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { api } from "../foundation/endpoints";
import { usePrefsStore } from "../foundation/prefs";
import { setAppPhase } from "../platform/appState.node";
import { notificationPhone } from "../platform/notifications.node";
import { registerForPush } from "./registration";

const told = vi.spyOn(api.me, "updateCurrentDevice").mockResolvedValue();
beforeEach(() => {
  notificationPhone.reset();
  told.mockClear();
});

test("every start ends the parking and brings the locked chats, also without a push token", async () => {
  usePrefsStore.setState({ lockedChats: ["chat"] });
  expect(await registerForPush()).toBeNull();
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ parked: false, lockedChats: ["chat"] }));
});

test("who says no is not asked again until the next start, but a system that didn't ask is no answer", async () => {
  notificationPhone.isAllowed = false;
  await registerForPush();
  const ask = vi.spyOn(notificationPhone, "answer", "get").mockImplementation(() => {
    setAppPhase("inactive"); // the system's question lies over the app
    return false;
  });
  notificationPhone.isAllowed = null;
  await registerForPush();
  ask.mockRestore();
  setAppPhase("active");
  await registerForPush();
  // The first no came while the app stayed active, so it didn't count. The second came after
  // "inactive" and did, so the third call asks nothing: 1 + 1 + 0.
  expect(notificationPhone.asked).toBe(2);
});
