/*
 * Runs the key check against a played key service and the device's own storage, and compares where
 * it ends with where it should. The first block multiplies what the device holds, what the service
 * shows, what an interrupted set-up noted and how far the database got into 81 situations.
 * `arrange` builds one of them, `waitsIn` counts its requests, and the tests then disturb one
 * request after the other. The single tests below cover refusals, retries and keys that others
 * replaced. State lives in `published`, `play`, the database and the stores, so a test calls
 * `arrange` before it checks anything.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { bindE2ee, sealsMedia } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { certifyDevice } from "../../crypto/keyShares";
import { agreementKeyPair, randomBytes, signingKeyPair, toB64 } from "../../crypto/primitives";
import { sealBackup } from "../../crypto/recovery";
import {
  type E2eeSession,
  e2eeSession,
  readAside,
  readStored,
  saveSession,
  sessionFrom,
  setSession,
} from "../../crypto/session";
import { db } from "../../db/connection";
import { note, noted } from "../../db/notes";
import { messages } from "../../db/schema/chats";
import { kv } from "../../db/schema/queues";
import { addMessage } from "../../db/testing/rows";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { uuidv7 } from "../../model/ids";
import type { MyKeysResponse } from "../../model/keys";
import { useConnectionStore } from "../../sync/connectionStore";
import type { SyncEngine } from "../../sync/engine";
import { setEngineInUse } from "../../sync/engineInUse";
import { PublishedKeys, playKeyService, signIn, signOut } from "../testing/keyService";
import { checkKeys, onStaleKeys } from "./keyCheck";
import { noteKeysInDatabase, RESTORE_PENDING, SETUP_PENDING } from "./keyMarkers";
import { identityIn } from "./keyPublishing";
import { earlierKeys, turnOnEncryption } from "./keySetup";
import { wereKeysOvertaken } from "./publishedKeys";
import { watchKeys } from "./watchKeys";

const [ana, ben, phone, earlierSignIn, bensPhone] = Array.from({ length: 5 }, () => uuidv7());
const offline = new ApiError(0, "network", "Offline");
const refused = new ApiError(401, "unauthorized", "Sign in again");

const OWN = newSession(phone);
/**
 * The identity and entropy of `OWN` under another device id and with other device keys. The
 * service knows the account by these keys, but `certify` has to make a session for `phone` out of
 * them first.
 */
const EARLIER = sessionFrom(ana, earlierSignIn, OWN.identity.secretKey, randomBytes(32), OWN.entropy);
const OTHER = newSession(phone);

const LOCAL = { none: null, own: OWN, earlier: EARLIER };
const SERVICE = { none: null, own: OWN, other: OTHER };
/** What the service showed when an interrupted set-up began. */
const SETUP = { finished: null, fromNothing: "none", overOthers: toB64(OTHER.identity.publicKey) };
const DATABASE = { complete: false, reset: true, halfRestored: true };

/**
 * By device id, one account for each: `phone` leads to Ana's and `bensPhone` to Ben's. `arrange`
 * can replace the whole map because the callback given to `playKeyService` looks it up anew at
 * each call.
 */
let published: Map<string, PublishedKeys>;
let play: ReturnType<typeof playKeyService>;

beforeEach(async () => {
  vi.restoreAllMocks();
  // Names the timers one by one because `settle` waits with `setImmediate`, which has to stay
  // real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  bindE2ee({ db, request: async () => undefined, log: () => {} });
  play = playKeyService((deviceId) => published.get(deviceId)!);
  return () => vi.useRealTimers();
});

const situations = keys(LOCAL).flatMap((local) =>
  keys(SERVICE).flatMap((service) =>
    keys(SETUP).flatMap((setup) => keys(DATABASE).map((database) => ({ local, service, setup, database }))),
  ),
);

type Situation = (typeof situations)[number];

/** In words: an interrupted set-up takes the place of other keys only where the service still shows those. */
function expectedStatus({ local, service, setup }: Situation) {
  // With set-up `overOthers` the note holds the key of `OTHER`, which the service still shows, so
  // `finishSetup` publishes over it. With `fromNothing` the note says "none" while the service
  // shows `OTHER`: others came first, and Ana's keys are put aside.
  const resumes = local === "own" && setup === "overOthers" && service === "other";
  const hasKeys = local !== "none" && (service !== "other" || resumes);
  if (hasKeys) return "ready";
  // Service `none` gets here only with local `none`, since a device that holds keys publishes them
  // again to an empty service.
  return service === "none" ? "setup" : "restore";
}

describe.each(situations)(
  "local $local, service $service, set-up $setup, database $database",
  (situation) => {
    test("ends with keys that everybody agrees on, or asks for them", async () => {
      await arrange(situation);
      await checkKeys();
      await settle();
      await expectOutcome(situation);
    });

    test("ends like that although each request fails once", async () => {
      // The numbers come from an undisturbed run. The situation is arranged again for each, as a
      // check changes both storage and service.
      for (const wait of await waitsIn(situation)) {
        await arrange(situation);
        failAt(wait);
        const stop = watchKeys();
        await vi.advanceTimersByTimeAsync(1000); // the key store is asked again by itself
        useConnectionStore.setState({ state: "synced" });
        await vi.advanceTimersByTimeAsync(1000);
        await expectOutcome(situation);
        stop();
      }
    });

    test("leaves nothing behind when Ana signs out, and Ben in, at any moment", async () => {
      for (const wait of await waitsIn(situation)) {
        await arrange(situation);
        let count = 0;
        play.beforeAnswer = () => {
          // Changes the account in the middle of Ana's work. `owner.after` then fails with
          // "signed-out", which `runCheck` swallows because the owner is no longer current.
          // `count` goes on rising, so this happens once in a round.
          if (++count !== wait) return;
          void signOut();
          signIn(ben, bensPhone);
          void checkKeys();
        };
        await checkKeys();
        await settle();
        // `wait` stands in both arrays so that a failure tells which request was disturbed.
        expect([wait, useE2eeStore.getState().status]).toEqual([wait, "setup"]);
        expect([e2eeSession(), await readStored(ana), markers()]).toEqual([null, null, {}]);
        expect(await readAside(ana)).toBeNull();
        expect(published.get(bensPhone)).toEqual(new PublishedKeys());
      }
    });
  },
);

async function expectOutcome(situation: Situation) {
  const status = expectedStatus(situation);
  expect(useE2eeStore.getState().status).toBe(status);
  const stored = await readStored(ana);
  expect(stored).toEqual(e2eeSession());
  if (status !== "ready") {
    expect(stored).toBeNull();
    expect(await readAside(ana)).toEqual(LOCAL[situation.local]);
    return;
  }

  const account = published.get(phone)!;
  // Holds for `earlier` as well, which shares the identity and entropy of `OWN`. Its device keys
  // are made anew by `certify`, so the published device key is compared with the stored session
  // and not with `OWN`.
  expect(stored).toMatchObject({ deviceId: phone, identity: OWN.identity, entropy: OWN.entropy });
  expect(account.identityKey).toBe(toB64(OWN.identity.publicKey));
  expect(account.identity).not.toBeNull();
  expect(account.devices.get(phone)?.publicKey).toBe(toB64(stored!.device.publicKey));
  expect(markers()).toMatchObject({ "e2ee.db": `${ana}:${phone}` });
  expect([noted(db, SETUP_PENDING), noted(db, RESTORE_PENDING)]).toEqual([null, null]);
}

// Without an answer, keys of this device are enough for "ready", but keys of an earlier sign-in
// are not, as they still have to be certified for this device. A refusal ends in "idle" even with
// keys.
test.each([
  ["own", offline, "ready"],
  ["own", refused, "idle"],
  ["none", offline, "offline"],
  ["none", refused, "idle"],
  ["earlier", offline, "offline"],
] as const)("local %s, service answers %s", async (local, failure, status) => {
  await arrange({ local, service: "own", setup: "finished", database: "complete" });
  play.beforeAnswer = (name) => {
    if (name.startsWith("GET")) throw failure;
  };
  const check = checkKeys();
  expect(checkKeys()).toBe(check);
  await check;
  expect(useE2eeStore.getState().status).toBe(status);
  expect(await readStored(ana)).toEqual(LOCAL[local]);
});

test("asks a service whose keys are out of order again, but less and less often", async () => {
  await arrange({ local: "none", service: "own", setup: "finished", database: "complete" });
  let requests = 0;
  play.beforeAnswer = (name) => {
    if (name !== "GET /keys/me") return;
    requests++;
    throw new ApiError(500, "internal", "Out of order");
  };
  const stop = watchKeys();
  useConnectionStore.setState({ state: "synced" });
  // Each pair is a pause in milliseconds and the requests made by its end. Added up, the second
  // request comes by 5 s, the third after 10 s and by 15 s, the fourth after 30 s and by 35 s,
  // which fits waits of 5, 10 and 20 seconds.
  for (const [pause, expected] of [
    [0, 1],
    [5000, 2],
    [5000, 2],
    [5000, 3],
    [15_000, 3],
    [5000, 4],
  ]) {
    await vi.advanceTimersByTimeAsync(pause);
    expect(requests).toBe(expected);
  }
  stop();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(requests).toBe(4);
});

test("finds out at once that the account was set up anew elsewhere", async () => {
  await arrange({ local: "own", service: "own", setup: "finished", database: "complete" });
  await checkKeys();
  expect(useE2eeStore.getState().status).toBe("ready");
  const account = published.get(phone)!;
  publish(account, OTHER);
  onStaleKeys();
  await settle();
  expect([useE2eeStore.getState().status, wereKeysOvertaken()]).toEqual(["restore", true]);

  // Or the service only said so.
  publish(account, OWN);
  await checkKeys();
  expect(useE2eeStore.getState().status).toBe("ready");
  // The device keys are left out: keys that lay aside count as not of this device, so `certify`
  // made new ones.
  expect(e2eeSession()).toMatchObject({ identity: OWN.identity, entropy: OWN.entropy });

  const stop = watchKeys();
  useConnectionStore.setState({ state: "synced" });
  await vi.advanceTimersByTimeAsync(1000);
  publish(account, OTHER);
  onStaleKeys();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(useE2eeStore.getState().status).toBe("restore");
  publish(account, OWN);
  // Nothing here asks for a check. While keys lie aside and the service shows others, the check's
  // `settle` returns false, so `areKeysChecked` stays false and `watchKeys` has to ask again.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(useE2eeStore.getState().status).toBe("ready");
  stop();

  // A service that went back to before all keys gets the newest ones, from the device that has them.
  publish(account, OTHER);
  await checkKeys();
  // Keys that lie aside are not published to an empty service, because another device holds the
  // newer ones. The status is "restore" and not "setup" since there are still local keys.
  account.identityKey = null;
  await checkKeys();
  expect([useE2eeStore.getState().status, account.identityKey]).toEqual(["restore", null]);

  // Who starts over can have the keys back that friends have compared.
  await turnOnEncryption((await earlierKeys())!);
  expect(account.identityKey).toBe(toB64(OWN.identity.publicKey));
  expect(await earlierKeys()).toBeNull();
});

test("the phrase opens the account again after another device's backup took the place of its own", async () => {
  await arrange({ local: "own", service: "own", setup: "finished", database: "complete" });
  const account = published.get(phone)!;
  publish(account, OTHER);
  // The service now names Ana's identity key while its backup is sealed for the phrase of `OTHER`,
  // so `doesBackupOpen` has to find that hers fails.
  account.identityKey = toB64(OWN.identity.publicKey);
  addMessage(db, "starred", 1, { starredAt: 1, marksBackedUp: true });
  await checkKeys();
  expect(identityIn(account.identity, OWN)).toEqual(OWN.identity.secretKey);
  expect(db.select().from(messages).get()?.marksBackedUp).toBe(false); // all else goes there, too
});

test("what waited for the keys leaves with them, and never in the clear because the service shows others", async () => {
  const retryNow = vi.fn();
  setEngineInUse({ retryNow } as Partial<SyncEngine> as SyncEngine);
  await arrange({ local: "own", service: "own", setup: "finished", database: "complete" });
  await checkKeys();
  expect(retryNow).toHaveBeenCalled();
  setEngineInUse(null);

  publish(published.get(phone)!, OTHER);
  await checkKeys();
  expect(useE2eeStore.getState().status).toBe("restore");
  await expect(sealsMedia(uuidv7())).rejects.toThrow("Set up encryption to send here");
});

test("asks for no new keys because of an answer without any sense", async () => {
  await arrange({ local: "none", service: "own", setup: "finished", database: "complete" });
  // Taken at its word, an object without `identityKey` would look like an account that has no
  // keys, and `askForKeys` would set "setup".
  vi.spyOn(api.keys, "me").mockResolvedValue({} as MyKeysResponse);
  await checkKeys();
  expect(useE2eeStore.getState().status).toBe("offline");
});

test("does not let the app go on without keys when they cannot be read", async () => {
  await arrange({ local: "own", service: "own", setup: "finished", database: "complete" });
  play.beforeAnswer = () => {
    throw new Error("Key store busy");
  };
  // The key store is asked again after a pause. With `setTimeout` faked, nothing would advance
  // that pause while the test awaits the check.
  vi.useRealTimers();
  await expect(checkKeys()).rejects.toThrow("Key store busy");
  expect(useE2eeStore.getState().status).toBe("offline");
});

/** Numbers the requests, and the accesses to the key store, of an undisturbed check. */
async function waitsIn(situation: Situation) {
  await arrange(situation);
  let count = 0;
  play.beforeAnswer = () => void count++;
  await checkKeys();
  // Also counts what `afterReady` asks for, which `checkKeys` does not wait for.
  await settle();
  return Array.from({ length: count }, (_, index) => index + 1);
}

function failAt(wait: number) {
  let count = 0;
  play.beforeAnswer = () => {
    if (++count === wait) throw offline;
  };
}

async function arrange({ local, service, setup, database }: Situation) {
  play.beforeAnswer = () => {};
  await signOut();
  vi.clearAllTimers();
  useConnectionStore.setState({ state: "offline" });
  published = new Map([phone, bensPhone].map((deviceId) => [deviceId, new PublishedKeys()]));
  const session = SERVICE[service];
  if (session) publish(published.get(phone)!, session);

  signIn(ana, phone);
  if (LOCAL[local]) await saveSession(LOCAL[local]);
  setSession(null); // the app starts with what is stored
  if (SETUP[setup]) note(db, SETUP_PENDING, SETUP[setup]);
  // For `earlier` the marker names the earlier device id, so a restore is due once the keys move
  // to `phone`, even with a complete database.
  if (database !== "reset" && LOCAL[local]) noteKeysInDatabase(LOCAL[local]);
  if (database === "halfRestored") note(db, RESTORE_PENDING, "1");
}

function publish(keys: PublishedKeys, { userId, identity, device, recoveryKey }: E2eeSession) {
  keys.identityKey = toB64(identity.publicKey);
  keys.identity = sealBackup(recoveryKey, "identity", userId, { s: toB64(identity.secretKey) });
  const signature = certifyDevice(identity, userId, phone, device.publicKey);
  keys.devices.set(phone, { deviceId: phone, publicKey: toB64(device.publicKey), signature });
}

/** Lets work end that nobody waits for. */
async function settle() {
  for (let i = 0; i < 5; i++) await new Promise(setImmediate);
}

function markers() {
  return Object.fromEntries(
    db
      .select()
      .from(kv)
      .all()
      .map(({ key, value }) => [key, value]),
  );
}

function newSession(deviceId: string) {
  const secrets = [signingKeyPair().secretKey, agreementKeyPair().secretKey, randomBytes(16)] as const;
  return sessionFrom(ana, deviceId, ...secrets);
}

function keys<Key extends string>(record: Record<Key, unknown>) {
  return Object.keys(record) as Key[];
}
