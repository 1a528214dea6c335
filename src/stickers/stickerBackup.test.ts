/*
 * Checks the sticker backup against a running test service: stickers are kept and uploaded, the
 * device is wiped, and a restore has to bring them back. Some tests call `stickerBackup` directly
 * with a key of their own, others go through the core, which does the sticker work as part of its
 * own backup. All tests share one service, so each signs in a new person, and `startAnew` empties
 * the device before it and wherever a test plays a second phone.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Device, startService } from "../../service/testing/people";
import { createE2ee } from "../crypto/core";
import { markAllForBackup } from "../crypto/keyBackup";
import { agreementKeyPair } from "../crypto/primitives";
import { sessionFrom } from "../crypto/session";
import { db } from "../db/connection";
import { kv } from "../db/schema/queues";
import { ApiError, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { usePrefsStore } from "../foundation/prefs";
import { clearOpened } from "../media-pipeline/sealedMedia";
import { readFile, writeFile } from "../media-pipeline/testing/files";
import { LIMITS } from "../model/limits";
import { fileStore } from "../platform/fileStore";
import { fileTransfer } from "../platform/fileTransfer";
import { deleteSticker, keepSticker, stickerFile } from "./myStickers";
import { stickerBackup } from "./stickerBackup";
import { realSticker } from "./testing/pictures";

const KEY = new Uint8Array(32).fill(7);

let service: Awaited<ReturnType<typeof startService>>;
let ana: Device;
/**
 * Part of each name, so that no two tests join the shared service as the same person.
 */
let people = 0;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());
beforeEach(async () => {
  [ana] = await service.join(`ana${people++}`);
  ana.api; // from here on, requests are hers
  startAnew();
});

/** A restore plans the next upload, and two at a time take each other's files away. */
const cores: ReturnType<typeof createE2ee>[] = [];
// `splice(0)` also empties the list, so the next test starts with no cores of this one.
afterEach(() => {
  for (const core of cores.splice(0)) core.holdBackups(true);
});

/** As on a phone that the person just signed in on. */
function startAnew() {
  // Hydrating comes last, after the rows are deleted; earlier it could bring back what was just
  // reset.
  usePrefsStore.getState().reset();
  db.delete(kv).run();
  fileStore.delete("documents");
  clearOpened();
  usePrefsStore.getState().hydrate(db);
}

const mine = () => usePrefsStore.getState().myStickers;
const names = () => mine().map(({ width }) => width);

/** The width tells them apart. */
async function keep(width: number, content: Uint8Array = realSticker("hi")) {
  return keepSticker({ uri: await writeFile(`cache/${width}.webp`, content), width, height: 512 });
}

/**
 * Does without the core: fetches the entries, opens them with `key` and drops those that give
 * null. The answer counts the pictures that arrived, not the records found.
 */
async function restore(key = KEY) {
  const { entries } = await api.keys.backup();
  const records = entries.map((entry) => stickerBackup.open(key, entry)).filter((record) => record !== null);
  return stickerBackup.restore(records);
}

/** A new device with the person's keys. */
function newCore() {
  const session = sessionFrom(ana.userId, ana.id, KEY, agreementKeyPair().secretKey, new Uint8Array(16));
  const core = createE2ee({ session: () => session, keys: api.keys });
  cores.push(core);
  core.bindE2ee({ db, request: async () => undefined, log() {}, stickers: stickerBackup });
  return { ...core, restore: () => core.restoreFromBackup(db, session) };
}

test("stickers come back on a new phone, but for the deleted ones", async () => {
  const core = newCore();
  const [first, second] = [await keep(1, realSticker("lol")), await keep(2)];
  await core.uploadBackup();
  // The newest stands first, so this is the copy of `second`, noted before the deletion takes it
  // off the list.
  const blob = mine()[0].backup!.blob;
  deleteSticker(second.id);
  await keep(3);
  await core.uploadBackup();
  expect(usePrefsStore.getState().goneStickers).toEqual([]);
  expect((await ana.fetch(`/media/${blob}`)).status).toBe(404);

  const before = mine();
  startAnew();
  await newCore().restore();
  // Polled, since the pictures may arrive after the restore has answered. The whole records are
  // compared, backup included.
  await expect.poll(mine).toEqual(before);
  expect(Buffer.compare(await readFile(stickerFile(first)), realSticker("lol"))).toBe(0);
});

test("one sticker that can't be uploaded keeps no other back, and none leaves the list but for a lost picture", async () => {
  await keep(1);
  // As large as a sealed file may be, but before sealing, which adds to it. `uploadCopy` turns it
  // away with a 413 without asking the service.
  await keep(2, new Uint8Array(LIMITS.MAX_STICKER_BLOB_BYTES));
  fileStore.delete(stickerFile(await keep(3)));
  await keep(4);
  // Set up only after all are kept, so it strikes the sealing. The newest is tried first, so
  // sticker 4 gets the error; that counts as no refusal, and 4 just stays without a backup.
  const write = vi.spyOn(fileStore, "write").mockRejectedValueOnce(new Error("The disk is full"));
  await expect(stickerBackup.upload(KEY)).rejects.toMatchObject({ status: 413 });
  write.mockRestore();
  expect(mine().map(({ width, backup }) => [width, backup?.listed])).toEqual([
    [4, undefined],
    [2, undefined],
    [1, true],
  ]);
  // Now 4 goes up as well. The run still rejects, because 2 is as large as before.
  await expect(stickerBackup.upload(KEY)).rejects.toMatchObject({ status: 413 });
  startAnew();
  await restore();
  expect(names()).toEqual([4, 1]);
});

test("a sticker that is deleted while it is uploaded leaves nothing at the service", async () => {
  const { id } = await keep(1);
  const upload = fileTransfer.upload;
  // Deletes the sticker just before its file goes out. It has no backup yet at that moment, so
  // only `uploadNew`, finding it missing afterwards, can put the new copy on the list of gone
  // ones.
  vi.spyOn(fileTransfer, "upload").mockImplementationOnce((...file) => {
    deleteSticker(id);
    return upload(...file);
  });
  await stickerBackup.upload(KEY);
  const [{ blob }] = usePrefsStore.getState().goneStickers;
  // The first run was past its withdrawals when the copy appeared, so it takes a second one to
  // delete it.
  await stickerBackup.upload(KEY);
  expect((await ana.fetch(`/media/${blob}`)).status).toBe(404);
  expect(usePrefsStore.getState().goneStickers).toEqual([]);
});

test("a copy that the service won't delete keeps no other sticker back, and begins no endless row of runs", async () => {
  const { id } = await keep(1);
  await stickerBackup.upload(KEY);
  deleteSticker(id);
  await keep(2);
  const refusal = new ApiError(403, "forbidden", "Not yours");
  const deletion = vi.spyOn(api.media, "deleteSticker").mockRejectedValue(refusal);
  const { goneStickers } = usePrefsStore.getState();
  await expect(stickerBackup.upload(KEY)).rejects.toBe(refusal);
  deletion.mockRestore();
  // The very same array, not just an equal one: setting the list anew when nothing was withdrawn
  // would count as a change and begin another run.
  expect(usePrefsStore.getState().goneStickers).toBe(goneStickers);
  expect(mine()).toMatchObject([{ width: 2, backup: { listed: true } }]);
});

test("many new stickers go up a few at a time, each part complete, and all before a sign-out", async () => {
  // Two full runs of 20 and one more. The first call lists 20 and answers true; the core has to
  // repeat until none are left.
  for (let width = 1; width <= 41; width++) await keep(width);
  const listed = () => mine().filter(({ backup }) => backup?.listed).length;
  expect(await stickerBackup.upload(KEY)).toBe(true);
  expect(listed()).toBeLessThan(41);
  expect(mine().every(({ backup }) => !backup || backup.listed)).toBe(true);
  await newCore().uploadBackup();
  expect(listed()).toBe(41);
});

test("a backup under new keys gets all stickers again", async () => {
  await keep(1);
  await stickerBackup.upload(KEY);
  const newKey = new Uint8Array(32).fill(8);
  // Makes the next run mark every sticker as unlisted. The copies at the service stay as they are;
  // only the entries are sealed again, with the new key.
  markAllForBackup(db);
  await stickerBackup.upload(newKey);
  startAnew();
  await restore(newKey);
  expect(names()).toEqual([1]);
});

test("a picture that can't be fetched, or is lost, comes later", async () => {
  await keep(1);
  await keep(2);
  await stickerBackup.upload(KEY);
  startAnew();
  // Both pictures are fetched together and one fails, so the restore counts 1 and the other stays
  // awaited.
  vi.spyOn(fileTransfer, "download").mockRejectedValueOnce(new Error("No network"));
  expect(await restore()).toBe(1);
  // An hour ahead, past the ten minutes that `resumeRestore` waits between fetches. The upload
  // starts it without waiting for it, hence the polling.
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3_600_000);
  await stickerBackup.upload(KEY);
  await expect.poll(names).toEqual([2, 1]);

  const lost = stickerFile(mine()[0]);
  fileStore.delete(lost);
  // `Date.now` is already the mock here, so this adds a second hour. Without it the fetch just
  // made would be too recent for another.
  now.mockReturnValue(Date.now() + 3_600_000);
  await stickerBackup.upload(KEY);
  await expect.poll(() => fileStore.size(lost)).not.toBeNull();
  expect(names()).toEqual([2, 1]);
  now.mockRestore();
});

test("nothing of the upload goes to whoever signs in next", async () => {
  await keep(1);
  const [ben] = await service.join(`ben${people++}`);
  ana.api;
  const upload = fileTransfer.upload;
  // The file does arrive as Ana's, but by the time the answer is here the device is wiped and Ben
  // is signed in.
  vi.spyOn(fileTransfer, "upload").mockImplementationOnce(async (...file) => {
    const answer = await upload(...file);
    startAnew();
    ben.api;
    return answer;
  });
  // No `ApiError`, so it can't pass for a refusal and let the run go on. The next line then asks
  // as Ben: neither his list nor his backup has anything of hers.
  await expect(stickerBackup.upload(KEY)).rejects.toThrow("account changed");
  expect([usePrefsStore.getState().goneStickers, (await api.keys.backup()).entries]).toEqual([[], []]);
  setApiToken(null);
});
