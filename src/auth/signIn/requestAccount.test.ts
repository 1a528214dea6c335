/*
 * Runs requestAccount against a started service and asks for names that are already taken. The
 * same person trying again must get the account, while a differing name, age, key or password must
 * lead back to the refusal. A lost connection during the login has to come through as such.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { type Device, startService } from "../../../service/testing/people";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { requestAccount } from "./requestAccount";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});
afterAll(() => service.close());

const device = { platform: "android", name: "Phone", appVersion: "1.7.0" } as const;
const ask = (username: string, changes = {}) =>
  requestAccount({
    ...{ inviteCode: "BV-PLAY-2345", username, displayName: username, password: "password", device },
    ...changes,
  });

test("a name that is taken is one's own when an earlier answer got lost", async () => {
  const { user } = await ask("ana");
  // Without fake timers this moves Date alone. Three hours are within the 24 that count as just
  // made; the 25 further down are not.
  vi.setSystemTime(Date.now() + 3 * 60 * 60_000);
  expect((await ask("ana")).user).toEqual(user);
});

test.each([
  ["has another name", "mia1", { displayName: "Amelia" }, async () => {}],
  ["has used it for a while", "mia2", {}, async () => void vi.setSystemTime(Date.now() + 25 * 60 * 60_000)],
  ["has set up keys", "mia3", {}, (mia: Device) => mia.api.keys.publishIdentity("identity")],
  ["has another password", "mia4", { password: "another one" }, async () => {}],
])("a name that is taken opens nobody's account who %s", async (_, username, changes, prepare) => {
  const [mia] = await service.join(username);
  await prepare(mia);
  await expect(ask(username, changes)).rejects.toMatchObject({ code: "username_taken" });
  // The extra sign-in is undone without being awaited, so the list of devices may take a moment to
  // shrink to one.
  await vi.waitFor(async () => expect((await mia.api.me.devices()).devices).toHaveLength(1));
});

test("nobody reads of a taken name when the service can't be reached any more", async () => {
  await ask("ben");
  const lost = new ApiError(0, "network", "Offline");
  vi.spyOn(api.auth, "login").mockRejectedValue(lost);
  // `toBe` asks for the very same error: a network failure of the login takes the place of
  // "username_taken".
  await expect(ask("ben")).rejects.toBe(lost);
});
