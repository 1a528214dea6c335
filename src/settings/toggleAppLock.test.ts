import { afterEach, expect, test, vi } from "vitest";
import { usePrefsStore } from "../foundation/prefs";
import { useLockStore } from "../locks/lockStore";
import { deviceLock } from "../platform/deviceLock";
import { useAskStore } from "../ui/ask";
import { toggleAppLock } from "./toggleAppLock";

afterEach(() => {
  usePrefsStore.getState().reset();
  useAskStore.setState({ asked: [] });
  vi.restoreAllMocks();
});

const broken = async () => {
  throw new Error("Sensor is dirty");
};

test.each([
  { phone: "whose owner agrees", isOn: true, told: [] },
  { phone: "whose owner goes back", authenticate: async () => false, isOn: false, told: [] },
  { phone: "without a lock", isSetUp: async () => false, isOn: false, told: ["No screen lock"] },
  { phone: "that can't ask", authenticate: broken, isOn: false, told: ["Could not turn on App lock"] },
])("on a phone $phone", async ({ isSetUp, authenticate, isOn, told }) => {
  if (isSetUp) vi.spyOn(deviceLock, "isSetUp").mockImplementation(isSetUp);
  if (authenticate) vi.spyOn(deviceLock, "authenticate").mockImplementation(authenticate);
  await toggleAppLock(true);
  expect(usePrefsStore.getState().appLock).toBe(isOn);
  expect(useAskStore.getState().asked.map(({ question }) => question.title)).toEqual(told);
  expect(useLockStore.getState().authenticating).toBe(false); // or nobody could be asked again
});

test.each([true, false])("only the owner turns it off (the owner: %s)", async (isOwner) => {
  vi.spyOn(deviceLock, "authenticate").mockResolvedValue(isOwner);
  usePrefsStore.getState().set({ appLock: true });
  await toggleAppLock(false);
  expect(usePrefsStore.getState().appLock).toBe(!isOwner);
});
