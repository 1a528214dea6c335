/*
 * Follows moments through a started service with three people: who sees them, repeated posts,
 * views and reactions, late keys, blocks and a deleted account. The service, its clock and the
 * people are shared by all tests, so the order counts and leftovers show up in later ones. That is
 * why tests remove their moments or empty the table, and reset frames before they count events.
 * What a person sees now is read through shown, what they were told through received.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import type { CreateMomentRequest, MomentView } from "../../src/model/moments";
import { type Device, startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
let [ana, ben, cleo]: Device[] = [];

beforeAll(async () => {
  service = await startService();
  [ana, ben, cleo] = await service.join("ana", "ben", "cleo");
  // Without published keys the audience in the first test would not be sealable.
  for (const device of [ana, ben, cleo]) await publishKeys(device);
});
afterAll(() => service.close());

/**
 * The item and its shares must carry the same key id, since keepMomentKeys refuses shares that
 * name another one.
 */
const KEY_ID = "abcdefghijklmnop";
const HOUR = 60 * 60 * 1000;
const words = { kind: "text", text: "Hi", background: "ocean", audience: "everyone" } as const;

async function publishKeys(device: Device) {
  const json = { "content-type": "application/json" };
  const put = (path: string, body: object) =>
    device.fetch(path, { method: "PUT", body: JSON.stringify(body), headers: json });
  await put("/keys/identity", { identityKey: "A".repeat(43) });
  await put("/keys/device", { publicKey: "A".repeat(43), signature: "A".repeat(86) });
}

/**
 * su and sd name the person and device that share, to the device that receives. The service
 * compares the first two with whoever is asking.
 */
const share = (from: Device, to: Device) => ({
  ...{ v: 1 as const, su: from.userId, sd: from.id, to: to.id, sk: KEY_ID },
  ...{ e: "A", n: "A", c: "A", sg: "A" },
});

/**
 * The fields in more come last, so they replace the defaults: the photo below changes kind and
 * audience this way and adds its blob.
 */
function sealed(from: Device, to: Device[], more: Partial<CreateMomentRequest> = {}): CreateMomentRequest {
  const item = { e2ee: 1 as const, sk: KEY_ID, dv: from.id, n: "A", c: "A", sg: "A" };
  const keys = to.map((device) => share(from, device));
  return { id: uuidv7(), kind: "text", audience: "everyone", sealed: { item, keys }, ...more };
}

/**
 * Connecting anew brings a snapshot, so this tells what the service would show now, apart from
 * events sent earlier.
 */
const shown = (device: Device): MomentView[] => {
  device.disconnect();
  device.connect();
  return device.received("snapshot")[0].moments;
};

test("close friends alone see what is for them, until a day is over", async () => {
  // The second id belongs to nobody. It must not get in the way: the audience is drawn from
  // existing users, so only ana and ben come out.
  await ana.api.moments.setCloseFriends([ben.userId, uuidv7()]);
  const audience = await (await ana.fetch("/moments/audience?audience=close")).json();
  expect(audience).toMatchObject({ sealable: true, waitingFor: [] });
  expect(audience.members.map(({ userId }: { userId: string }) => userId)).toEqual([ana.userId, ben.userId]);

  const picture = await ana.upload("sealed bytes");
  // A share for cleo is handed in as well, although she is no close friend. She must still get
  // neither the event nor the moment.
  const photo = sealed(ana, [ben, cleo], { kind: "photo", audience: "close", blobId: picture.id });
  const moment = await ana.api.moments.create(photo);
  expect(ben.received("moment.posted")).toMatchObject([
    { moment: { id: moment.id, viewCount: null, sealed: { key: { to: ben.id } } } },
  ]);
  expect(cleo.received("moment.posted")).toEqual([]);
  expect(shown(cleo)).toEqual([]);
  // Cleo may not see the moment, so she gets 404 and doesn't learn that it exists. Ben sees it but
  // isn't its author, so he gets 403.
  await expect(cleo.api.moments.view(moment.id)).rejects.toMatchObject({ status: 404 });
  await expect(ben.api.moments.viewers(moment.id)).rejects.toMatchObject({ status: 403 });
  await expect(ben.api.moments.remove(moment.id)).rejects.toMatchObject({ status: 403 });

  // Who becomes a close friend later sees the next one only.
  await ana.api.moments.setCloseFriends([ben.userId, cleo.userId]);
  // The friends of a moment are kept with it when it is posted, so the longer list doesn't open
  // this one to her.
  expect(shown(cleo)).toEqual([]);
  // After a full day the moment is gone from the snapshot, and its picture can't be fetched
  // either.
  service.controls!.clock(24 * HOUR);
  expect(shown(ben)).toEqual([]);
  expect((await ben.fetch(`/media/${picture.id}`)).status).toBe(404);
});

test("a moment that is posted again after a lost answer is the same one", async () => {
  const moment = sealed(ana, [ben]);
  const first = await ana.api.moments.create(moment);
  // The same request from the same author returns the first moment and adds none. The same id from
  // somebody else is a conflict, as tried below.
  expect(await ana.api.moments.create(moment)).toEqual(first);
  expect(shown(ben)).toHaveLength(1);
  await expect(ben.api.moments.create({ ...sealed(ben, []), id: moment.id })).rejects.toMatchObject({
    status: 409,
  });
  // Removed here so that it doesn't turn up in what later tests see.
  await ana.api.moments.remove(first.id);
  expect(ben.received("moment.removed")).toMatchObject([{ momentId: first.id }]);
});

test("its author hears of each viewer once, and of every change of a reaction", async () => {
  const { id } = await ana.api.moments.create(words);
  // Drops what ana was told earlier, so that the lists below hold this test's events alone.
  ana.frames = [];
  // Reacting counts as ben's first look, so his view afterwards is no news, and the same emoji
  // again is no change. Ana's own view doesn't count. That leaves two viewers and one reaction to
  // hear of.
  await ben.api.moments.react(id, "🔥");
  await ben.api.moments.view(id);
  await ben.api.moments.react(id, "🔥");
  await cleo.api.moments.view(id);
  await ana.api.moments.view(id);
  expect(ana.received("moment.viewed").map(({ viewerId }) => viewerId)).toEqual([ben.userId, cleo.userId]);
  expect(ana.received("moment.reacted")).toMatchObject([{ emoji: "🔥", reactionCount: 1 }]);
  // Ben and cleo both have a view row, but only ben's has an emoji, and counting the emoji column
  // skips nulls: two views, one reaction.
  expect(shown(ana)).toMatchObject([{ viewCount: 2, reactionCount: 1 }]);
  // The counts are for the author; ben gets null there, but sees his own reaction.
  expect(shown(ben)).toMatchObject([{ viewed: true, viewCount: null, myReaction: "🔥" }]);
  const { viewers } = await ana.api.moments.viewers(id);
  expect(new Map(viewers.map(({ userId, emoji }) => [userId, emoji]))).toEqual(
    new Map([
      [ben.userId, "🔥"],
      [cleo.userId, null],
    ]),
  );
  await ben.api.moments.react(id, null);
  expect(ana.received("moment.reacted")).toMatchObject([{ emoji: null, reactionCount: 0 }]);
  await ana.api.moments.remove(id);
});

test("a device that comes later gets the key from the author, and nobody else can hand one out", async () => {
  const { id } = await ana.api.moments.create(sealed(ana, [ben]));
  const tablet = await service.signIn("ben");
  // Shares are made for a device, not for a person. Ben's first device has one, his new tablet
  // doesn't, so it sees the moment with a null key.
  expect(tablet.received("snapshot")[0].moments).toMatchObject([{ id, sealed: { key: null } }]);
  ana.frames = [];
  await publishKeys(tablet);
  // The tablet can be given a share only once its keys are published. Within the 12 seconds after
  // that ana must be asked, and just once.
  service.controls!.clock(12_000);
  expect(ana.received("moment.keys.wanted")).toEqual([{ type: "moment.keys.wanted", momentId: id }]);

  const { have } = await (await ana.fetch(`/moments/${id}/keys`)).json();
  // Ana's device is there as the maker and ben's first one through its stored share; the tablet is
  // still missing.
  expect(new Set(have)).toEqual(new Set([ana.id, ben.id]));
  const post = (from: Device, key: ReturnType<typeof share>) =>
    from.fetch(`/moments/${id}/keys`, {
      method: "POST",
      body: JSON.stringify({ keyId: KEY_ID, keys: [key] }),
      headers: { "content-type": "application/json" },
    });
  // Both are refused, for different reasons: cleo isn't the author, and ana hands in a share that
  // names cleo as its sender.
  expect((await post(cleo, share(cleo, tablet))).status).toBe(403);
  expect((await post(ana, share(cleo, tablet))).status).toBe(403);
  expect((await post(ana, share(ana, tablet))).ok).toBe(true);
  // The share reaches the connected tablet at once, and it is stored too, so the next snapshot has
  // it.
  expect(tablet.received("moment.key")).toMatchObject([{ momentId: id, key: { to: tablet.id } }]);
  expect(shown(tablet)).toMatchObject([{ sealed: { key: { to: tablet.id } } }]);
});

test("a block takes what was shown already from both, and its end gives it back", async () => {
  // The test before leaves its moment behind. Emptied first, the lists below hold nothing but the
  // two moments made here.
  service.controls!.state({ table: "moments", empty: true });
  const mine = await ana.api.moments.create(words);
  const theirs = await cleo.api.moments.create(words);
  for (const device of [ana, ben, cleo]) device.frames = [];
  const removed = (device: Device) => device.received("moment.removed").map(({ momentId }) => momentId);
  const posted = (device: Device) => device.received("moment.posted").map(({ moment }) => moment.id);
  await ana.fetch(`/blocks/${cleo.userId}`, { method: "PUT" });
  // Each side of the block loses the other's moment. Ben stands outside it and hears nothing.
  expect([ana, ben, cleo].map(removed)).toEqual([[theirs.id], [], [mine.id]]);
  await ana.fetch(`/blocks/${cleo.userId}`, { method: "DELETE" });
  // The end of the block brings the same moments back under their old ids, again to those two
  // only.
  expect([ana, ben, cleo].map(posted)).toEqual([[theirs.id], [], [mine.id]]);
  await ana.api.moments.remove(mine.id);
  await cleo.api.moments.remove(theirs.id);
});

test("a block hides moments both ways, and a deleted account takes its own along", async () => {
  // Cleo sets the block, yet it hides moments in both directions. It is not lifted again in this
  // test.
  await cleo.fetch(`/blocks/${ana.userId}`, { method: "PUT" });
  const { id } = await ana.api.moments.create(words);
  expect(shown(cleo)).toEqual([]);
  await cleo.api.moments.create(words);
  expect(shown(ana).map(({ userId }) => userId)).not.toContain(cleo.userId);
  // The block is between two people, so ben goes on seeing cleo's moments.
  expect(shown(ben).map(({ userId }) => userId)).toContain(cleo.userId);
  // Ana's account is gone after this, so a test that needs her has to come before this one.
  await ana.fetch("/me/delete", {
    method: "POST",
    body: JSON.stringify({ password: "password" }),
    headers: { "content-type": "application/json" },
  });
  // Deleting the account tells viewers that its moments are removed, and a fresh snapshot agrees:
  // only cleo's is left.
  expect(ben.received("moment.removed").map(({ momentId }) => momentId)).toContain(id);
  expect(shown(ben).map(({ userId }) => userId)).toEqual([cleo.userId]);
});
