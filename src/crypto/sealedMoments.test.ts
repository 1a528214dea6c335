/*
 * Plays a moment's way from Ana's phone to Ben's: planning the audience, sealing, handing out
 * keys, opening and forgetting. Each phone is a database in memory, while the session is global,
 * so a test switches to Ben before his phone receives anything. The service is a stubbed `fetch`
 * that answers from `answers` and records what is sent to it in `posted`. `post` does Ana's whole
 * part and leaves her session active.
 */
import { eq } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import type { AppDatabase } from "../db/handle";
import { keepCloseFriends } from "../db/momentQueries";
import { openDatabase } from "../db/openDatabase";
import { users } from "../db/schema/chats";
import { momentSeals } from "../db/schema/encryption";
import { moments } from "../db/schema/places";
import { uuidv7 } from "../model/ids";
import type { ShareItemKeysRequest } from "../model/itemKeys";
import type { MemberKeysView } from "../model/keys";
import type { MomentView } from "../model/moments";
import type { ServerFrame } from "../model/serverFrames";
import { applyBlocks } from "../sync/incoming/applyUsers";
import { useE2eeStore } from "./e2eeStore";
import { certifyDevice } from "./keyShares";
import type { MomentContent } from "./momentContent";
import { randomBytes, toB64 } from "./primitives";
import {
  attachSealedMoments,
  keepOwnMoment,
  type NewSealedMoment,
  planMoment,
  receiveMoments,
  sealNewMoment,
  shareMomentKey,
} from "./sealedMoments";
import { type E2eeSession, sessionFrom, setSession } from "./session";

const PICTURE = { key: "key", nonce: "nonce", mime: "image/jpeg" };
const CONTENT: MomentContent = {
  kind: "photo",
  caption: "At the lake",
  text: null,
  background: null,
  width: 10,
  height: 20,
  file: PICTURE,
};

let anasPhone: AppDatabase;
let bensPhone: AppDatabase;
let ana: E2eeSession;
let ben: E2eeSession;
/** What the service answers. */
let answers: Record<string, unknown>;
let posted: ShareItemKeysRequest[];

beforeEach(() => {
  [anasPhone, bensPhone] = [openDatabase(":memory:").db, openDatabase(":memory:").db];
  [ana, ben] = [newSession(), newSession()];
  posted = [];
  // Answers are looked up by the path after the version. A request with a body succeeds even
  // without a prepared answer, while one without a body then gets a 404.
  vi.stubGlobal("fetch", async (address: string, { body }: RequestInit) => {
    if (body) posted.push(JSON.parse(String(body)));
    const answer = answers[address.split("/v1")[1]];
    return new Response(JSON.stringify(answer ?? {}), { status: answer || body ? 200 : 404 });
  });
  // Vitest runs a function returned from `beforeEach` after the test. Session, store, `fetch` and
  // clock are shared by the whole file and would otherwise leak into the next test.
  return () => {
    setSession(null);
    useE2eeStore.getState().reset();
    vi.unstubAllGlobals();
    vi.useRealTimers();
  };
});

test("a sealed moment opens for its audience, and its picture goes with it", async () => {
  const { moment, sealed } = await post();
  setSession(ben);
  const forgotten: unknown[] = [];
  const transport = transportOf(bensPhone);
  const detach = attachSealedMoments(transport, {
    db: bensPhone,
    forget: (pictures) => forgotten.push(...pictures),
  });

  // The moment comes without its key, as it may when the key is still on its way. It is stored
  // closed and opens once the key arrives in a frame of its own.
  transport.receive({
    type: "moment.posted",
    moment: { ...moment, sealed: { ...moment.sealed!, key: null } },
  });
  expect(contentOn(bensPhone, moment.id)).toBeNull();
  const key = sealed.keys.find((share) => share.to === ben.deviceId)!;
  transport.receive({ type: "moment.key", momentId: moment.id, userId: ana.userId, key });
  // Opening may finish after `receive` has returned, so the content is polled for.
  await vi.waitFor(() => expect(contentOn(bensPhone, moment.id)).toEqual(CONTENT));

  transport.receive({ type: "moment.removed", momentId: moment.id, userId: ana.userId });
  expect(forgotten).toEqual([{ blobId: moment.blobId, mime: PICTURE.mime }]);
  detach();
});

test("what is over goes with its picture, also while the connection lasts", async () => {
  // Must come before attaching, so that the timer started there is a fake one. What counts as over
  // is told by `now`, which the test moves by hand.
  vi.useFakeTimers();
  const { moment } = await post();
  const forgotten: unknown[] = [];
  let now = Date.parse(moment.expiresAt) - 1;
  const detach = attachSealedMoments(transportOf(anasPhone), {
    db: anasPhone,
    now: () => now,
    forget: (pictures) => forgotten.push(...pictures),
  });
  vi.advanceTimersByTime(60_000);
  expect(contentOn(anasPhone, moment.id)).toEqual(CONTENT);
  // From one millisecond before the end to the end itself: at `expiresAt` the moment is already
  // over.
  now++;
  vi.advanceTimersByTime(60_000);
  expect(anasPhone.select().from(momentSeals).all()).toEqual([]);
  expect(forgotten).toEqual([{ blobId: moment.blobId, mime: PICTURE.mime }]);
  detach();
});

test("an item that the service exchanged stays closed, and an opened one is not overwritten", async () => {
  const { moment } = await post();
  setSession(ben);
  storeMoment(bensPhone, moment);
  await receiveMoments(bensPhone, [moment]);
  // The same moment again, now without a key, as a later list may bring it. What was opened stays.
  await receiveMoments(bensPhone, [{ ...moment, sealed: { ...moment.sealed!, key: null } }]);
  expect(contentOn(bensPhone, moment.id)).toEqual(CONTENT);

  // `post` makes Ana's session the active one again, hence the second switch to Ben.
  const { moment: other } = await post();
  setSession(ben);
  // The item and key of the second moment under the id of the first. Both are bound to their own
  // moment's id, so they don't open here, and the content opened before doesn't stay with the
  // exchanged item.
  await receiveMoments(bensPhone, [{ ...moment, sealed: other.sealed }]);
  expect(contentOn(bensPhone, moment.id)).toBeNull();
});

test("devices that lack a moment's key get it, at most every ten seconds", async () => {
  vi.useFakeTimers();
  const { moment } = await post();
  // One more than fits into a request, which makes the second request carry a single key. All are
  // devices of Ben's account, under his identity.
  const tablets = Array.from({ length: 501 }, () => newSession(ben));
  answers[`/moments/${moment.id}/keys`] = { members: [keysOf(ben, ...tablets)], have: [ben.deviceId] };
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(501);
  expect(posted.map(({ keys }) => keys.length)).toEqual([500, 1]);
  // The service still reports the same devices as lacking the key, so it is the waiting time that
  // stops this call. After ten seconds all 501 are served again.
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(0);
  vi.advanceTimersByTime(10_000);
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(501);

  // The last tablet takes the single key of the second request, which shows that the split lost or
  // mixed up nothing at the seam.
  setSession(tablets[500]);
  storeMoment(bensPhone, moment);
  const sealed = { ...moment.sealed!, key: posted[1].keys[0] };
  await receiveMoments(bensPhone, [{ ...moment, sealed }]);
  expect(contentOn(bensPhone, moment.id)).toEqual(CONTENT);
});

test("a contact with a useless key keeps no moment from the others", async () => {
  const carla = newSession();
  const useless = { ...keysOf(carla), devices: [] as MemberKeysView["devices"] };
  const publicKey = new Uint8Array(32);
  // Carla's own identity signs the useless key, so her certificate holds and can't be what leaves
  // her out.
  const signature = certifyDevice(carla.identity, carla.userId, carla.deviceId, publicKey);
  useless.devices.push({ deviceId: carla.deviceId, publicKey: toB64(publicKey), signature });
  // Carla has to be a close friend too, or she would be left out for not belonging to the audience
  // and the test would prove nothing.
  const { moment, sealed } = await post([useless], [ben, carla]);
  expect(sealed.keys.map(({ to }) => to)).toEqual([ben.deviceId]);
  answers[`/moments/${moment.id}/keys`] = { members: [useless, keysOf(ben)], have: [] };
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(1);
});

test("who sets an account up anew gets no moment from before", async () => {
  const { moment } = await post();
  const { userId, deviceId } = ben;
  // Puts the clock a second ahead, so that the new identity can't show up in the same millisecond
  // as the sealing.
  vi.useFakeTimers({ now: Date.now() + 1000 });
  // User and device id stay Ben's while all keys are new, as after setting up the account from
  // nothing.
  const stranger = sessionFrom(userId, deviceId, randomBytes(32), randomBytes(32), randomBytes(16));
  answers[`/moments/${moment.id}/keys`] = { members: [keysOf(stranger)], have: [] };
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(0);
});

test("without keys nothing is sealed, and without an answer nobody knows", async () => {
  // Not reset between tests, so the answers of an earlier one would still be here.
  answers = {};
  await expect(planMoment(anasPhone, "everyone")).rejects.toThrow("Set up encryption");
  useE2eeStore.getState().setStatus("setup");
  expect(await planMoment(anasPhone, "everyone")).toEqual({ sealed: false, waitingFor: [] });
  // With a session but no answer, planning has to fail. Taking the silence for "not sealable"
  // would send the moment in the clear.
  setSession(ana);
  await expect(planMoment(anasPhone, "everyone")).rejects.toMatchObject({ status: 404 });
});

test("whom the service adds to the audience gets no key, neither at once nor later", async () => {
  const eve = newSession();
  // The service names Eve in the audience, but Ana's phone doesn't have her among the close
  // friends, and the phone's own list decides.
  const { moment, sealed } = await post([keysOf(eve)]);
  expect(sealed.keys.map(({ to }) => to)).toEqual([ben.deviceId]);

  befriend(eve); // a friend since, but not of this moment
  answers[`/moments/${moment.id}/keys`] = { members: [keysOf(eve)], have: [] };
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(0);
});

test("a close friend who was blocked since gets no key", async () => {
  const { moment } = await post();
  applyBlocks(anasPhone, [ben.userId]);
  expect(await planMoment(anasPhone, "close")).toMatchObject({ sealed: true, devices: [] });
  // A new device of Ben's would normally be given the key; the block is what keeps it out.
  answers[`/moments/${moment.id}/keys`] = { members: [keysOf(newSession(ben))], have: [] };
  expect(await shareMomentKey(anasPhone, moment.id)).toBe(0);
});

/** Ana posts for Ben. The record is as Ben gets it. */
async function post(
  others: MemberKeysView[] = [],
  friends = [ben],
): Promise<{ moment: MomentView; sealed: NewSealedMoment }> {
  setSession(ana);
  befriend(...friends);
  // Replaces all earlier answers, so a test adds its own after calling `post`.
  answers = {
    "/moments/audience?audience=close": {
      sealable: true,
      waitingFor: [],
      members: [...others, keysOf(ana), keysOf(ben)],
    },
  };
  const plan = await planMoment(anasPhone, "close");
  // Also narrows the type: an unsealed plan can't be passed to `sealNewMoment`.
  if (!plan.sealed) throw new Error("Not sealable");
  const sealed = sealNewMoment(ana, plan, CONTENT);
  const key = sealed.keys.find((share) => share.to === ben.deviceId)!;
  // Caption, size and background are null because they travel inside the sealed item, as the
  // service would see them here.
  const moment: MomentView = {
    id: sealed.id,
    userId: ana.userId,
    kind: "photo",
    blobId: uuidv7(),
    thumbBlobId: null,
    width: null,
    height: null,
    caption: null,
    text: null,
    background: null,
    audience: "close",
    createdAt: "2030-01-01T00:00:00.000Z",
    expiresAt: "2030-01-02T00:00:00.000Z",
    viewed: false,
    viewCount: null,
    myReaction: null,
    reactionCount: null,
    sealed: { item: sealed.item, key, identityKey: toB64(ana.identity.publicKey) },
  };
  storeMoment(anasPhone, moment);
  keepOwnMoment(anasPhone, moment, sealed, CONTENT);
  return { moment, sealed };
}

/** On Ana's phone: these are her close friends from now on. */
function befriend(...friends: E2eeSession[]) {
  const ids = friends.map(({ userId }) => userId);
  const rows = ids.map((id) => ({ id, username: id, displayName: id, createdAt: 0, updatedAt: 0 }));
  // `post` can run twice in a test with the same friends, whose rows are then already there.
  anasPhone.insert(users).values(rows).onConflictDoNothing().run();
  keepCloseFriends(anasPhone, ids);
}

/** The engine's listener comes first and stores the moment itself. */
function transportOf(db: AppDatabase) {
  // Holds one listener, and a later one takes its place. `receive` needs `onFrame` to have been
  // called first, and detaching does nothing here.
  let listener: (frame: ServerFrame) => void;
  return {
    onFrame(handler: typeof listener) {
      listener = handler;
      return () => {};
    },
    receive(frame: ServerFrame) {
      if (frame.type === "moment.posted") storeMoment(db, frame.moment);
      listener(frame);
    },
  };
}

/**
 * The sealed part is taken out, since it is kept in a table of its own, and the times turn from
 * ISO text into milliseconds.
 */
function storeMoment(db: AppDatabase, { sealed: _sealed, createdAt, expiresAt, ...moment }: MomentView) {
  const times = { createdAt: Date.parse(createdAt), expiresAt: Date.parse(expiresAt) };
  db.insert(moments)
    .values({ ...moment, ...times })
    .run();
}

function contentOn(db: AppDatabase, momentId: string) {
  // Without a row this throws, so null means that the item is stored but still closed.
  return db.select().from(momentSeals).where(eq(momentSeals.momentId, momentId)).get()!.content;
}

/**
 * With a sibling, another device of the same account: user and identity are shared, while device
 * id and device key are new.
 */
function newSession(sibling?: E2eeSession) {
  const identity = sibling?.identity.secretKey ?? randomBytes(32);
  return sessionFrom(sibling?.userId ?? uuidv7(), uuidv7(), identity, randomBytes(32), randomBytes(16));
}

/**
 * The first device's identity signs for all, so the devices passed must belong to one account.
 */
function keysOf(...devices: E2eeSession[]): MemberKeysView {
  const { userId, identity } = devices[0];
  return {
    userId,
    identityKey: toB64(identity.publicKey),
    devices: devices.map(({ deviceId, device }) => ({
      deviceId,
      publicKey: toB64(device.publicKey),
      signature: certifyDevice(identity, userId, deviceId, device.publicKey),
    })),
  };
}
