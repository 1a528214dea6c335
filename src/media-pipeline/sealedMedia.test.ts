/*
 * Sends files the whole way: sealed on disk, uploaded to a local blob server, downloaded and
 * opened again. Opened files lie in one folder under their blob id, and the tests list that folder
 * to see what was kept or left over. It is cleared before each test together with the server's
 * list of downloads, so both hold only what the running test caused. Other tests damage the stored
 * blob, or forget it while it is being opened.
 */
import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { setApiToken } from "../foundation/api";
import { setApiUrl } from "../foundation/serverAddress";
import type { Attachment } from "../model/content";
import { fileStore } from "../platform/fileStore";
import { forgetMedia, OPENED_DIR } from "./mediaCache";
import { FILE_CHUNK, SEALED_MIME } from "./sealedFile";
import {
  clearOpened,
  keepOpened,
  openedUri,
  openSealed,
  type SealedBlob,
  sealedMain,
  sealedThumb,
  sealFile,
  stageOpened,
} from "./sealedMedia";
import { fileExists } from "./staging";
import { startBlobServer } from "./testing/blobServer";
import { readFile, writeFile } from "./testing/files";
import { uploadFile } from "./transfer";

let server: Awaited<ReturnType<typeof startBlobServer>>;

beforeAll(async () => {
  server = await startBlobServer();
  await setApiUrl(server.url);
  setApiToken("token");
});
beforeEach(() => {
  clearOpened();
  server.downloads.length = 0;
});
afterAll(() => server.close());

// Ten chunks report 0.8 and then 1, so progress doesn't come with each chunk. An empty file has
// one chunk too and reports that it is done.
test.each([
  ["an empty file", 0, [1]],
  ["a small one", 1000, [1]],
  ["one of ten chunks", 9.5 * FILE_CHUNK, [0.8, 1]],
])("%s arrives as it left", async (_name, size, progress) => {
  const content = randomBytes(size);
  const reported: number[] = [];
  const blob = await upload(content, (fraction) => reported.push(fraction));
  expect(reported).toEqual(progress);
  // The service is told the general type, not that of the picture inside.
  expect(server.uploads.at(-1)).toMatchObject({ "content-type": SEALED_MIME, "x-purpose": "attachment" });

  const opened = await openSealed(blob);
  expect(Buffer.compare(await readFile(opened), content)).toBe(0);
  // The opened file is named after its blob, with the ending that fits its type, and it is the
  // only one: nothing of the download stays beside it.
  expect(fileStore.list(OPENED_DIR).map(({ name }) => name)).toEqual([`${blob.blobId}.jpg`]);
});

test("many views of one file cost one download", async () => {
  const blob = await upload(randomBytes(10));
  // None of the three is finished when the next one asks, so they have to share one opening. The
  // call after them finds the file already opened.
  const [first, ...others] = await Promise.all([openSealed(blob), openSealed(blob), openSealed(blob)]);
  expect(others).toEqual([first, first]);
  expect([await openSealed(blob), openedUri(blob)]).toEqual([first, first]);
  expect(server.downloads).toEqual([blob.blobId]);
});

describe("nothing is left behind", () => {
  // Each row changes what the server holds after the upload, while key and nonce stay right.
  // `reverse` works on the stored bytes in place; `subarray(9)` drops the first nine, so every
  // chunk is read from the wrong place.
  test.each<[string, (blob: SealedBlob) => unknown]>([
    ["when the file was changed", ({ blobId }) => server.blobs.get(blobId)!.reverse()],
    [
      "when the file was cut short",
      ({ blobId }) => server.blobs.set(blobId, server.blobs.get(blobId)!.subarray(9)),
    ],
    ["when the file is gone", ({ blobId }) => server.blobs.delete(blobId)],
  ])("%s", async (_name, damage) => {
    const blob = await upload(randomBytes(2 * FILE_CHUNK));
    damage(blob);
    await expect(openSealed(blob)).rejects.toThrow();
    // Neither an opened file nor part of one may stay: it would be taken for the real one the next
    // time.
    expect([openedUri(blob), fileStore.list(OPENED_DIR)]).toEqual([null, []]);
  });

  test.each<[string, (blob: SealedBlob) => void]>([
    ["when the message goes while its file is opened", (blob) => forgetMedia([blob])],
    ["when the user signs out while a file is opened", () => clearOpened()],
  ])("%s", async (_name, forget) => {
    const blob = await upload(randomBytes(30 * FILE_CHUNK));
    const opening = openSealed(blob);
    // The opening is not awaited yet, so this runs in the middle of it. Its result must be dropped
    // even though the blob itself is in order.
    forget(blob);
    await expect(opening).rejects.toThrow("This file is gone");
    expect(fileStore.list(OPENED_DIR)).toEqual([]);
  });

  test("when a file cannot be sealed", async () => {
    await expect(sealFile("outbox/missing.jpg", "missing")).rejects.toThrow();
    // The outbox also holds files of other tests, so only names that begin like this one count.
    expect(fileStore.list("documents/outbox").filter(({ name }) => name.startsWith("missing"))).toEqual([]);
  });
});

test("the sender's own file is never downloaded", async () => {
  const blob = await upload(randomBytes(10));
  const staged = await writeFile("documents/outbox/own.jpg", "own");
  // The staged file takes the place of a download. It is moved and not copied, as its missing size
  // shows below, and its text differs from the uploaded bytes, so it is clear which of the two was
  // opened.
  keepOpened(blob.blobId, blob.mime, "outbox/own.jpg");
  expect(Buffer.from(await readFile(await openSealed(blob))).toString()).toBe("own");
  expect([fileStore.size(staged), server.downloads]).toEqual([null, []]);

  const other = await writeFile("documents/outbox/other.jpg", "other");
  // This blob already has an opened file, so the second one is left where it lies, with its five
  // bytes.
  keepOpened(blob.blobId, blob.mime, "outbox/other.jpg");
  expect(fileStore.size(other)).toBe(5);
});

test("kept files are laid ready for another upload, all or none", async () => {
  const blobs = [await upload(randomBytes(10)), await upload(randomBytes(10))];
  const [first, second] = blobs as [SealedBlob, SealedBlob];
  for (const blob of blobs) await openSealed(blob);
  // Takes away one of the two opened files. Staging both must then answer null without using up
  // the first, which is staged alone afterwards.
  forgetMedia([second]);
  expect([stageOpened(blobs), openedUri(first)]).toEqual([null, expect.any(String)]);
  expect(stageOpened([first])?.map(fileExists)).toEqual([true]);
});

test("an attachment is sealed only with all it takes to open it", () => {
  // The thumbnail has a key but no nonce, and the video has neither, so both count as not sealed.
  const attachment: Attachment = { blobId: "a", mime: "video/mp4", size: 1, thumbBlobId: "b", thumbKey: "k" };
  expect([sealedMain(attachment), sealedThumb(attachment)]).toEqual([null, null]);
  const sealed = { ...attachment, key: "key", nonce: "nonce", thumbNonce: "n" };
  expect(sealedMain(sealed)).toEqual({ blobId: "a", key: "key", nonce: "nonce", mime: "video/mp4" });
  // The thumbnail is a JPEG although the attachment itself is a video.
  expect(sealedThumb(sealed)).toEqual({ blobId: "b", key: "k", nonce: "n", mime: "image/jpeg" });
});

/**
 * Seals and uploads content as a sender would, and answers what a receiver needs to open it. The
 * size that sealing reports is that of the plain content, without the tags. The JPEG type is only
 * what the blob is said to be; the bytes are random.
 */
async function upload(content: Uint8Array, onProgress?: (fraction: number) => void): Promise<SealedBlob> {
  const uri = await writeFile("documents/outbox/source", content);
  const { uri: sealed, key, nonce, size } = await sealFile(uri, "upload", onProgress);
  expect(size).toBe(content.length);
  const { id } = await uploadFile({ uri: sealed, mime: SEALED_MIME, purpose: "attachment" });
  return { blobId: id, key, nonce, mime: "image/jpeg" };
}
