/*
 * Runs live location sharing end to end: three people's devices call the HTTP routes, and the
 * tests read what the service pushed to each device or sends in a fresh snapshot. The service, the
 * people and their keys are set up once, while each test gets its own group chat and empty frames.
 * Shares that a test leaves running stay in the earlier chats, so later tests look only at what
 * concerns their own chat, and the first one needs a service where nobody shares yet.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { LocationUpdate, StartLiveShareRequest } from "../../src/model/location";
import { type Device, startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
let [ana, ben, cleo]: Device[] = [];
let chat: string;

beforeAll(async () => {
  service = await startService();
  [ana, ben, cleo] = await service.join("ana", "ben", "cleo");
  // The service asks a sharer for a missing key only on behalf of devices with published keys, so
  // the test of wanted keys depends on this.
  for (const device of [ana, ben, cleo]) await publishKeys(device);
});
beforeEach(async () => {
  const group = { name: "Walk", memberIds: [ben.userId, cleo.userId] };
  chat = (await ana.api.conversations.createGroup(group)).id;
  // Comes after the group is made, so that neither its creation nor an earlier test adds to the
  // frames that are counted.
  for (const device of [ana, ben, cleo]) device.frames = [];
});
afterAll(() => service.close());

const MINUTE = 60_000;
const KEY_ID = "abcdefghijklmnop";
const OTHER_KEY_ID = "ponmlkjihgfedcba";

/**
 * The route is split at its space into method and path. The raw response comes back, so that a
 * test can check a refusal by its status.
 */
async function ask(device: Device, route: string, body?: object) {
  const [method, path] = route.split(" ");
  const headers = { "content-type": "application/json" };
  return device.fetch(path, { method, headers, body: body && JSON.stringify(body) });
}

async function publishKeys(device: Device, publicKey = "A".repeat(43)) {
  await ask(device, "PUT /keys/identity", { identityKey: "A".repeat(43) });
  await ask(device, "PUT /keys/device", { publicKey, signature: "A".repeat(86) });
}

const keyFor = (from: Device, to: Device, keyId = KEY_ID) => ({
  ...{ v: 1 as const, su: from.userId, sd: from.id, to: to.id, sk: keyId },
  ...{ e: "A", n: "A", c: "A", sg: "A" },
});
/**
 * The default is read at each call, so it is the chat of the running test.
 */
const start = (device: Device, request: StartLiveShareRequest, conversationId = chat) =>
  ask(device, `PUT /conversations/${conversationId}/live-location`, request);
/**
 * The keys always name Ana as their sender, so only she can start a share with this.
 */
const sealedFor = (...devices: Device[]): StartLiveShareRequest => ({
  minutes: 15,
  sealed: { keyId: KEY_ID, keys: devices.map((device) => keyFor(ana, device)) },
});
/**
 * Recorded long ago unless a test says otherwise, so the service's limit against future times
 * leaves it alone.
 */
const point = (more: Partial<LocationUpdate> = {}): LocationUpdate => ({
  ...{ lat: 52.52, lng: 13.4, recordedAt: new Date(0).toISOString() },
  ...more,
});
const postPlain = (device: Device, more?: Partial<LocationUpdate>) =>
  ask(device, "POST /location", { points: [point(more)] });
/**
 * The item names the sending device itself, as the endpoint demands. Another `keyId` makes it one
 * that doesn't fit the share.
 */
const postSealed = (device: Device, keyId = KEY_ID) =>
  ask(device, "POST /location/sealed", {
    positions: [
      { conversationId: chat, item: { e2ee: 1, sk: keyId, dv: device.id, n: "A", c: "A", sg: "A" } },
    ],
  });
/**
 * Reconnects, so that the result shows what the service holds now and not what it pushed before.
 */
const shown = (device: Device) => {
  device.disconnect();
  device.connect();
  const { liveShares, locations } = device.received("snapshot")[0];
  return { liveShares, locations };
};

test("a share in the clear shows its positions to the chat until it ends, and then takes them back", async () => {
  // Without any running share a position is refused, not just dropped.
  expect((await postPlain(ana)).status).toBe(403);
  expect((await start(ana, { minutes: 15 })).ok).toBe(true);
  expect(ben.received("live.share")).toMatchObject([{ userId: ana.userId, deviceId: ana.id }]);
  // The device that starts a share has the answer to its request and gets no frame as well.
  expect(ana.received("live.share")).toEqual([]);

  await postPlain(ana, { recordedAt: "2999-01-01T00:00:00.000Z" });
  const [location] = ben.received("location");
  // The year 2999 is cut to the moment of arrival, so both times are equal.
  expect(location).toMatchObject({ lat: 52.52, recordedAt: location.receivedAt });
  expect(shown(cleo)).toMatchObject({ liveShares: [{ userId: ana.userId }], locations: [{ lat: 52.52 }] });

  // Cleo does the blocking and is also the one who loses sight: a block counts both ways.
  await ask(cleo, `PUT /blocks/${ana.userId}`);
  expect(cleo.received("location.hidden")).toMatchObject([{ userId: ana.userId }]);
  expect(shown(cleo).locations).toEqual([]);
  await ask(cleo, `DELETE /blocks/${ana.userId}`);

  service.controls!.clock(15 * MINUTE);
  // The share was to last 15 minutes, and one whose end is exactly now already counts as over.
  expect(ben.received("live.unshare")).toMatchObject([{ userId: ana.userId, conversationId: chat }]);
  expect(ben.received("location.hidden")).toHaveLength(1);
  expect(shown(ben)).toEqual({ liveShares: [], locations: [] });
  expect((await postPlain(ana)).status).toBe(403);
});

test("nothing readable is kept of a sealed share, whatever its phone sends", async () => {
  await start(ana, { minutes: null });
  await postPlain(ana);
  // Replaces the share in the clear. Ben may watch before and after, so nothing is hidden from
  // him, but the stored readable position goes.
  await start(ana, sealedFor(ben));
  expect(ben.received("location.hidden")).toEqual([]); // Ben goes on seeing her
  // Accepted without effect: some share is running, so there is no refusal, but none in the clear
  // that could take the position.
  expect((await postPlain(ana)).ok).toBe(true);
  expect(service.controls!.state({ table: "positions" })).toEqual([]);

  // This key id isn't the one of the share, so the item is skipped without an error.
  await postSealed(ana, OTHER_KEY_ID);
  expect(ben.received("location.sealed")).toEqual([]);
  await postSealed(ana);
  expect(ben.received("location.sealed")).toMatchObject([{ userId: ana.userId, item: { sk: KEY_ID } }]);
  expect(shown(ben).liveShares).toMatchObject([
    { sealed: { keyId: KEY_ID, key: { to: ben.id }, position: { sk: KEY_ID } } },
  ]);

  // Whoever is blocked keeps no last position either.
  await ask(ana, `PUT /blocks/${ben.userId}`);
  expect(ben.received("location.hidden")).toMatchObject([{ userId: ana.userId }]);
  await ask(ana, `DELETE /blocks/${ben.userId}`);
});

test("a block ends what the person shares in the chat with the other one, and hides the rest", async () => {
  const direct = (await ana.api.conversations.createDirect(ben.userId)).id;
  await start(ana, { minutes: null });
  await start(ana, { minutes: null }, direct);
  await postPlain(ana);
  await ask(ana, `PUT /blocks/${ben.userId}`);
  expect(ana.received("live.unshare")).toMatchObject([{ conversationId: direct }]);
  // Watchers are gathered over all of Ana's shares, so Ben hears of it once although he loses more
  // than one.
  expect(ben.received("location.hidden")).toHaveLength(1);
  await ask(ana, `DELETE /blocks/${ben.userId}`);
  const shared = shown(ben).liveShares.map(({ conversationId }) => conversationId);
  // The group share outlasted the block and shows again, while the direct one was ended. The
  // sealed share of the test before may be listed too, hence no comparison of the whole list.
  expect([shared.includes(chat), shared.includes(direct)]).toEqual([true, false]);
});

test("devices without the key get it from the sharing one, and a new key starts afresh", async () => {
  await start(ana, sealedFor(ben));
  // Cleo's device got no key. The wait between two askings is 11 seconds, so after 12 the request
  // is due.
  service.controls!.clock(12_000);
  expect(ana.received("live.keys.wanted")).toContainEqual({
    type: "live.keys.wanted",
    conversationId: chat,
  });
  const keys = `/conversations/${chat}/live-location/keys`;
  const state = async () => (await ask(ana, `GET ${keys}`)).json();
  expect(await state()).toMatchObject({ sealable: true, keyId: KEY_ID, holders: [{ deviceId: ben.id }] });

  await ask(ana, `POST ${keys}`, { keyId: KEY_ID, keys: [keyFor(ana, cleo)] });
  expect(cleo.received("live.key")).toMatchObject([{ userId: ana.userId, key: { to: cleo.id } }]);
  expect((await state()).holders).toHaveLength(2);
  // Cleo shares nothing in this chat, so there is no share whose keys she could add.
  expect((await ask(cleo, `POST ${keys}`, { keyId: KEY_ID, keys: [] })).status).toBe(404);

  ben.frames = [];
  await ask(ana, `POST ${keys}`, { keyId: OTHER_KEY_ID, keys: [keyFor(ana, ben, OTHER_KEY_ID)] });
  // Another key id drops the last sealed position and the former holders: Cleo, who had the old
  // key, is no longer among them.
  expect(ben.received("live.share")).toMatchObject([{ sealed: { keyId: OTHER_KEY_ID, position: null } }]);
  expect((await state()).holders).toMatchObject([{ deviceId: ben.id }]);
});

test("who leaves the chat or signs the device out shares no more, and newcomers hear of those who do", async () => {
  await start(ana, { minutes: null });
  await start(ben, { minutes: null });
  const [dan] = await service.join("dan");
  await ana.api.conversations.addMembers(chat, [dan.userId]);
  // One for each sharer, Ana and Ben.
  expect(dan.received("live.share")).toHaveLength(2);
  await ana.api.conversations.leave(chat);
  expect(dan.received("live.unshare")).toMatchObject([{ userId: ana.userId }]);
  const tablet = await service.signIn("ben");
  // Ben's share was started on the device that is signed out here, so it ends although he stays in
  // the chat.
  await tablet.fetch(`/me/devices/${ben.id}`, { method: "DELETE" });
  expect(shown(dan).liveShares).toEqual([]);
});
