import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Device, startService } from "../../../service/testing/people";
import { certifyDevice } from "../../crypto/keyShares";
import { randomBytes, toB64 } from "../../crypto/primitives";
import { receiveMoments } from "../../crypto/sealedMoments";
import { type E2eeSession, sessionFrom, setSession } from "../../crypto/session";
import type { AppDatabase } from "../../db/handle";
import { keepCloseFriends } from "../../db/momentQueries";
import { openDatabase } from "../../db/openDatabase";
import { clearOpened, openedUri, openSealed } from "../../media-pipeline/sealedMedia";
import { readFile, writeFile } from "../../media-pipeline/testing/files";
import type { Snapshot } from "../../model/views";
import { applyMoment } from "../../sync/incoming/applyMoments";
import { applyUsers } from "../../sync/incoming/applyUsers";
import { removeMoment } from "../removeMoment";
import { shownMomentGroups } from "../shownMoments";
import { privacyLine } from "./audienceTexts";
import { takeBackDoubtful } from "./doubtfulMoments";
import { type MomentInput, MomentSharing, NotSealableError } from "./shareMoment";

let service: Awaited<ReturnType<typeof startService>>;
let [ana, ben, cleo]: Device[] = [];
let anasSession: E2eeSession;
let bensSession: E2eeSession;
let anasPhone: AppDatabase;
let sharing: MomentSharing;

beforeAll(async () => {
  service = await startService();
  [ana, ben, cleo] = await service.join("ana", "ben", "cleo");
  [anasSession, bensSession] = [await withKeys(ana), await withKeys(ben)];
  await ana.api.moments.setCloseFriends([ben.userId]);
});
afterAll(() => service.close());
beforeEach(() => {
  anasPhone = openDatabase(":memory:").db;
  applyUsers(anasPhone, snapshotOf(ana).users, Date.now());
  keepCloseFriends(anasPhone, [ben.userId]);
  sharing = new MomentSharing(anasPhone);
  setSession(anasSession);
  expect(ana.api).toBeDefined(); // from here on she is the one who asks
  service.controls!.state({ table: "moments", empty: true });
  return () => setSession(null);
});

const words: MomentInput = { kind: "text", text: "Secret swim", background: "ocean", audience: "close" };
const promised = { isPromisedSealed: true };
const posted = () => service.controls!.state<{ id: string }>({ table: "moments" }).map(({ id }) => id);

test("a photo opens for its audience, and the service has neither picture nor words", async () => {
  const picture = randomBytes(100_000);
  const uri = await writeFile("cache/photo.jpg", picture);
  const photo = { uri, mime: "image/jpeg", width: 30, height: 40 };
  const { moment, sealed } = await sharing.shareMoment(
    { kind: "photo", photo, caption: "Secret lake", audience: "close" },
    promised,
  );
  expect(sealed).toBe(true);
  expect(JSON.stringify(service.controls!.state({ table: "moments" }))).not.toContain("Secret");
  const blob = await (await cleo.fetch(`/media/${moment.blobId}`)).arrayBuffer();
  expect(Buffer.from(blob).includes(Buffer.from(picture.subarray(0, 64)))).toBe(false);

  const [own] = shownMomentGroups(anasPhone, ana.userId)[0].moments;
  expect(openedUri(own.picture!)).not.toBeNull(); // nothing to download
  clearOpened();

  const bensPhone = openDatabase(":memory:").db;
  setSession(bensSession);
  const [received] = snapshotOf(ben).moments;
  applyMoment(bensPhone, received);
  await receiveMoments(bensPhone, [received]);
  const [shown] = shownMomentGroups(bensPhone, ben.userId)[0].moments;
  expect(shown).toMatchObject({ caption: "Secret lake", width: 30, height: 40, sealed: true });
  expect(Buffer.from(await readFile(await openSealed(shown.picture!))).equals(picture)).toBe(true);
  expect(snapshotOf(cleo).moments).toEqual([]);
});

test("what was promised sealed is never shared in the clear", async () => {
  const forAll = { ...words, audience: "everyone" } as const;
  const refusal = await sharing.shareMoment(forAll, promised).catch((error) => error);
  expect(refusal).toBeInstanceOf(NotSealableError);
  expect(refusal.plan).toEqual({ sealed: false, waitingFor: [cleo.userId] });
  service.controls!.rule({ match: "GET /moments/audience", outcome: { fail: "not_found" } });
  await expect(sharing.shareMoment(words, { isPromisedSealed: false })).rejects.toMatchObject({
    status: 404,
  });
  expect(posted()).toEqual([]);
  expect(privacyLine({ sealed: false, waitingFor: [] }, ana.userId, new Map())).toContain("Not end-to-end");
  const { sealed } = await sharing.shareMoment(forAll, { isPromisedSealed: false });
  expect(sealed).toBe(false);
  expect(snapshotOf(cleo).moments).toMatchObject([{ text: "Secret swim" }]);
});

test("an answer that gets lost makes no second moment", async () => {
  service.controls!.rule({ match: "POST /moments", outcome: "lose" });
  const { moment } = await sharing.shareMoment(words, promised);
  expect(posted()).toEqual([moment.id]);

  // Lost again and again, until the person presses the button once more.
  const other = { ...words, text: "Another" };
  service.controls!.rule({ match: "POST /moments", outcome: "lose", times: 2 });
  await expect(sharing.shareMoment(other, promised)).rejects.toMatchObject({ status: 0 });
  const [, lost] = posted();
  expect((await sharing.shareMoment(other, promised)).moment.id).toBe(lost);
  expect(posted()).toHaveLength(2);

  // Or until they change their mind.
  service.controls!.rule({ match: "POST /moments", outcome: "lose", times: 2 });
  await expect(sharing.shareMoment({ ...words, text: "A typo" }, promised)).rejects.toMatchObject({
    status: 0,
  });
  const { moment: last } = await sharing.shareMoment({ ...words, text: "No typo" }, promised);
  expect(posted()).toEqual([moment.id, lost, last.id]);
  expect(shownMomentGroups(anasPhone, ana.userId)[0].moments.map(({ text }) => text)).toEqual([
    "Secret swim",
    "Another",
    "No typo",
  ]);
});

test("what got no answer is taken back as soon as the service can be reached", async () => {
  service.controls!.rule({ match: "POST /moments", outcome: "lose", times: 2 });
  await expect(sharing.shareMoment(words, promised)).rejects.toMatchObject({ status: 0 });
  expect(posted()).toHaveLength(1);
  await takeBackDoubtful(anasPhone);
  expect(posted()).toHaveLength(1); // it may still be sent again

  service.controls!.rule({ match: "DELETE /moments/{id}", outcome: { fail: "internal" } });
  await expect(sharing.giveUp()).rejects.toThrow();
  expect(posted()).toHaveLength(1);
  await takeBackDoubtful(anasPhone);
  expect(posted()).toEqual([]);

  const { moment } = await sharing.shareMoment(words, promised);
  await takeBackDoubtful(anasPhone);
  expect(posted()).toEqual([moment.id]);
});

test("a moment can be deleted after the answer to the first try got lost", async () => {
  const { moment } = await sharing.shareMoment(words, promised);
  service.controls!.rule({ match: "DELETE /moments/{id}", outcome: "lose" });
  await expect(removeMoment(moment.id)).rejects.toMatchObject({ status: 0 });
  await removeMoment(moment.id);
  expect(posted()).toEqual([]);
});

test("who left the list of close friends between two tries doesn't see the moment", async () => {
  service.controls!.rule({ match: "POST /moments", outcome: "lose", times: 2 });
  await expect(sharing.shareMoment(words, promised)).rejects.toMatchObject({ status: 0 });
  expect(snapshotOf(ben).moments).toHaveLength(1);
  await ana.api.moments.setCloseFriends([]);
  await sharing.shareMoment(words, promised);
  expect(snapshotOf(ben).moments).toEqual([]);
  await ana.api.moments.setCloseFriends([ben.userId]);
});

function snapshotOf(device: Device): Snapshot {
  device.disconnect();
  device.connect();
  return device.received("snapshot")[0];
}

async function withKeys(person: Device): Promise<E2eeSession> {
  const session = sessionFrom(person.userId, person.id, randomBytes(32), randomBytes(32), randomBytes(16));
  const { identity, device } = session;
  const put = (path: string, body: object) =>
    person.fetch(path, {
      method: "PUT",
      body: JSON.stringify(body),
      headers: { "content-type": "application/json" },
    });
  await put("/keys/identity", { identityKey: toB64(identity.publicKey) });
  const signature = certifyDevice(identity, person.userId, person.id, device.publicKey);
  await put("/keys/device", { publicKey: toB64(device.publicKey), signature });
  return session;
}
