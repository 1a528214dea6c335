/*
 * Stands in for the key endpoints and slows the secure store, so that tests can step in between a
 * request and its answer. A signed-in device's id doubles as its token: signIn sets it, a request
 * reads it and looks up that user's PublishedKeys through `keysOf`. Devices for which `keysOf`
 * returns the same object share one user's keys. Tests replace `beforeAnswer` on the returned
 * object, which is looked up at each call.
 */
import { vi } from "vitest";
import { db } from "../../db/connection";
import { ApiError, getApiToken, setApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import type { Me } from "../../model/account";
import type { BackupEntry, BackupItem, DeviceKeyView } from "../../model/keys";
import { secureStore } from "../../platform/secureStore";
import { clearLocalData } from "../../shell/clearLocalData";
import { useAuthStore } from "../authStore";
import { forgetKeys } from "../keys/keySetup";

/** What the service holds of one user's keys. */
export class PublishedKeys {
  identityKey: string | null = null;
  identity: BackupItem | null = null;
  /**
   * Keyed by id, so publishing an entry or a device again replaces the earlier one.
   */
  readonly entries = new Map<string, BackupEntry>();
  readonly devices = new Map<string, DeviceKeyView>();
}

/**
 * Plays the service for `api.keys`. `beforeAnswer` is called at the end of each wait, for a request as for the
 * phone's secure store; it may throw to make that fail. A device's token is its id.
 */
export function playKeyService(keysOf: (deviceId: string) => PublishedKeys) {
  const play = { beforeAnswer: (_name: string) => {} };

  async function request<Answer>(name: string, answer: (keys: PublishedKeys, deviceId: string) => Answer) {
    // Read before the wait: a request belongs to the device that sent it, even if the token
    // changes before the answer.
    const deviceId = getApiToken();
    await Promise.resolve();
    // Comes before the answer is worked out, so a throw here leaves the published keys as they
    // were.
    play.beforeAnswer(name);
    if (!deviceId) throw new ApiError(401, "unauthorized", "Sign in again");
    return answer(keysOf(deviceId), deviceId);
  }
  vi.spyOn(api.keys, "me").mockImplementation(() =>
    request("GET /keys/me", ({ identityKey, identity, devices }, deviceId) => ({
      identityKey,
      hasBackup: identity !== null,
      device: devices.get(deviceId) ?? null,
    })),
  );
  vi.spyOn(api.keys, "backup").mockImplementation(() =>
    request("GET /keys/backup", ({ identity, entries }) => ({
      identity,
      entries: [...entries.values()],
      nextCursor: null,
    })),
  );
  vi.spyOn(api.keys, "putBackup").mockImplementation(({ identity, entries = [] }) =>
    request("PUT /keys/backup", (keys) => {
      // What the request leaves out stays: no identity keeps the old one, and entries are added or
      // replaced but not removed.
      if (identity) keys.identity = identity;
      for (const entry of entries) keys.entries.set(entry.id, entry);
    }),
  );
  vi.spyOn(api.keys, "publishIdentity").mockImplementation((identityKey) =>
    request("PUT /keys/identity", (keys) => {
      // Another identity drops the device keys published under the one before. Publishing the same
      // one again keeps them.
      if (keys.identityKey !== identityKey) keys.devices.clear();
      keys.identityKey = identityKey;
    }),
  );
  vi.spyOn(api.keys, "publishDevice").mockImplementation((key) =>
    request("PUT /keys/device", ({ devices }, deviceId) => {
      devices.set(deviceId, { ...key, deviceId });
    }),
  );

  async function access<Result>(name: string, work: Promise<Result>) {
    // Unlike a request, the work is done before the hook runs. If the hook throws on "store a
    // secret", the caller sees a failure although the value is stored.
    const result = await work;
    play.beforeAnswer(name);
    return result;
  }
  // Taken before the spies go in, or the replacements would call themselves.
  const { get, set, delete: remove } = secureStore;
  vi.spyOn(secureStore, "get").mockImplementation((key) => access("read a secret", get(key)));
  vi.spyOn(secureStore, "set").mockImplementation((key, value) => access("store a secret", set(key, value)));
  vi.spyOn(secureStore, "delete").mockImplementation((key) => access("delete a secret", remove(key)));
  return play;
}

export function signIn(userId: string, deviceId: string) {
  setApiToken(deviceId);
  useAuthStore.setState({ status: "signedIn", token: deviceId, deviceId, me: { id: userId } as Me });
}

/** With what the shell does about it. */
export function signOut() {
  // The token goes first, so requests made from here on are refused with 401. Await the result, as
  // forgetting the keys takes time.
  setApiToken(null);
  useAuthStore.setState({ status: "signedOut", token: null, deviceId: null, me: null });
  clearLocalData(db);
  return forgetKeys();
}
