/*
 * Runs staging against the file store and follows files through their life: moved or copied into
 * the outbox, found again under several forms of address, released one by one, or swept once no
 * pending upload needs them. The last test feeds malformed ids and addresses to staging and the
 * media cache alike, and checks that files elsewhere keep their content. The tests share one file
 * store, so the staging folder is cleared before each.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { pendingUploads } from "../db/schema/queues";
import { fileStore } from "../platform/fileStore";
import { forgetBlobs, forgetMedia } from "./mediaCache";
import { clearOpened, openedUri } from "./sealedMedia";
import {
  clearDeviceFiles,
  dropTemp,
  fileExists,
  isStaged,
  liveLocalUri,
  releaseStaged,
  resolveStaged,
  stagedInUse,
  stageForUpload,
  sweepOutbox,
} from "./staging";
import { readFile, writeFile } from "./testing/files";

beforeEach(clearDeviceFiles);

describe("staging", () => {
  // The extension is taken without the query and in lower case, so "IMG_1.JPG?v=2" becomes
  // "id.jpg". In "a.b/notes" the dot belongs to a folder, which leaves the bare id.
  test.each([
    ["moves what a picker left in the cache", "cache/IMG_1.JPG", "?v=2", "outbox/id.jpg", false],
    ["copies what is not the app's to move", "documents/SQLite/a.b/notes", "", "outbox/id", true],
    ["keeps clear of the names of its own copies", "cache/will.sealed", "", "outbox/id", false],
  ])("%s", async (_name, place, query, reference, stays) => {
    const source = await writeFile(place, "content");
    expect(stageForUpload(source + query, "id")).toBe(reference);
    expect(fileStore.size(source) !== null).toBe(stays);
    expect(Buffer.from(await readFile(resolveStaged(reference))).toString()).toBe("content");
  });

  test("replaces an earlier file of the same upload", async () => {
    stageForUpload(await writeFile("cache/a.jpg", "first"), "id");
    stageForUpload(await writeFile("cache/b.jpg", "second one"), "id");
    // Both files are staged as "id.jpg"; 10 is the length of "second one".
    expect(fileStore.list("documents/outbox")).toMatchObject([{ name: "id.jpg", size: 10 }]);
  });

  test("finds the file under each of its addresses, and gives up only what is staged", async () => {
    const reference = stageForUpload(await writeFile("cache/a.jpg", "a"), "id");
    const address = resolveStaged(reference);
    // The missing address and the missing file are passed over, and the third is answered in its
    // resolved form.
    expect(liveLocalUri(undefined, "outbox/gone.jpg", reference)).toBe(address);
    // Only the end of the address counts here, not whether the file exists.
    expect(isStaged("file:///var/mobile/Old-Container/Documents/outbox/id.jpg")).toBe(true);

    const cached = await writeFile("cache/b.jpg", "b");
    // Each of the two deletes only its own kind, so with the files swapped nothing may happen.
    releaseStaged(cached);
    dropTemp(reference);
    dropTemp(address);
    expect([fileExists(cached), fileExists(reference)]).toEqual([true, true]);
    dropTemp(cached);
    releaseStaged(address);
    expect([fileExists(cached), fileExists(reference)]).toEqual([false, false]);
  });
});

test("a sweep keeps all files of pending uploads", async () => {
  const { db, close } = openDatabase(":memory:");
  const upload = { id: "X", messageId: "m", localUri: "outbox/X.mp4", mime: "video/mp4", createdAt: 1 };
  // This name does not begin with the upload's id, so only the address in the spec keeps it.
  const thumb = { uri: "outbox/other-thumb.jpg", mime: "image/jpeg", width: 1, height: 1 };
  const spec = { uri: "outbox/X.mp4", mime: "video/mp4", purpose: "attachment" as const, thumb };
  db.insert(pendingUploads)
    .values({ ...upload, spec })
    .run();
  // "X-small.mp4", "X-thumb.jpg" and "X.sealed" stand in no row: they stay because their names
  // begin with the id "X".
  const needed = ["X-small.mp4", "X-thumb.jpg", "X.mp4", "X.sealed", "other-thumb.jpg"];
  for (const name of [...needed, "Y.mp4", "other.mp4"]) await writeFile(`documents/outbox/${name}`, "");
  expect(sweepOutbox(stagedInUse(db))).toBe(2);
  expect(
    fileStore
      .list("documents/outbox")
      .map(({ name }) => name)
      .sort(),
  ).toEqual(needed.sort());
  close();
});

test("a staging folder that can't be read does not keep the app from starting", async () => {
  // A plain file lies where the folder should be. A listing that fails counts as empty.
  await writeFile("documents/outbox", "no folder at all");
  expect(sweepOutbox({ ids: [], uris: [] })).toBe(0);
});

test("no blob id and no address reaches files outside its folder", async () => {
  const files = ["documents/SQLite/brevanost.db", "documents/accounts.json", "cache/other/file"];
  for (const place of files) await writeFile(place, "precious");
  await writeFile("documents/outbox/id.jpg", "staged");
  // Each serves as a blob id and as an address. "outbox/../accounts.json" begins like a staged
  // reference, but what follows the folder contains a slash, so it is no file name.
  const hostile = [
    "../../files/SQLite",
    "..",
    "",
    "outbox/../SQLite/brevanost.db",
    "outbox/../accounts.json",
    "../cache/other/file",
    "file:///x/files/outbox/../accounts.json",
  ];
  forgetMedia(hostile.map((blobId) => ({ blobId, mime: "image/jpeg" })));
  forgetBlobs(new Set(hostile));
  for (const address of hostile) {
    releaseStaged(address);
    expect(openedUri({ blobId: address, mime: "image/jpeg" })).toBeNull();
    // The source exists, so it is the id that must be refused, and before anything moves.
    expect(() => stageForUpload(fileStore.addressOf(files[0]), address)).toThrow();
    expect(isStaged(address)).toBe(false);
  }
  clearOpened();
  // "precious" has 8 bytes: the files were neither deleted nor overwritten.
  for (const place of files) expect(fileStore.size(place)).toBe(8);
});
