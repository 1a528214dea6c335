/*
 * Runs the cache's trimming and forgetting against real files in its three folders, with sizes and
 * ages set by hand. Every test starts from emptied folders, but clearAllMedia leaves the openings
 * map alone, so a test that fills it must clear it again.
 */
import { utimesSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { beforeEach, expect, test } from "vitest";
import { fileStore } from "../platform/fileStore";
import {
  clearAllMedia,
  extensionFor,
  FILES_DIR,
  forgetBlobs,
  forgetMedia,
  forgottenSince,
  mediaUsage,
  OPENED_DIR,
  openings,
  SHARE_DIR,
  trimMediaCache,
} from "./mediaCache";
import { writeFile } from "./testing/files";

beforeEach(clearAllMedia);

test("a trim takes leftovers, then the oldest until the rest fits; a folder goes as one", async () => {
  await cached(`${OPENED_DIR}/new.jpg`, 40, 400);
  await cached(`${FILES_DIR}/doc/old.pdf`, 30, 100);
  await cached(`${FILES_DIR}/doc/newer.pdf`, 30, 300);
  await cached(`${SHARE_DIR}/shared.mp4`, 50, 200);
  await cached(`${OPENED_DIR}/broken.jpg.part`, 900, 500);
  await cached(`${OPENED_DIR}/opening.download`, 0, 500);
  await cached(`${SHARE_DIR}/export-crashed/chat.zip.part`, 900, 500);
  openings.set("opening", Promise.resolve(""));

  // The two entries with .part files go first, although they are the newest. The rest is 40 + 60 +
  // 50 + 0 = 150, which just fits.
  expect(trimMediaCache(150)).toBe(2);
  expect(mediaUsage()).toEqual({
    total: 150,
    byBlob: new Map([
      ["new", 40],
      ["opening", 0],
      ["doc", 60],
      ["shared", 50],
    ]),
  });
  // Dropping shared (age 200) leaves 100, still one too many, so doc goes too. Its age is that of
  // its newest file, 300. Once no opening is under way, its empty work file counts as a leftover.
  expect(trimMediaCache(99)).toBe(2);
  expect([...mediaUsage().byBlob.keys()]).toEqual(["new", "opening"]);
  openings.clear();
  expect(trimMediaCache()).toBe(1);
});

test("forgetting takes every copy of a blob, and no other", async () => {
  const copies = [
    `${OPENED_DIR}/a.bin`,
    `${FILES_DIR}/a/notes.txt`,
    `${SHARE_DIR}/a.bin`,
    `${OPENED_DIR}/b.jpg`,
  ];
  // "ab" shares its first letter with "a" and must survive, so copies have to be matched up to the
  // point.
  for (const place of [...copies, `${SHARE_DIR}/ab.jpg`]) await writeFile(place, "x");
  const before = Date.now();
  forgetMedia([{ blobId: "a", mime: "text/plain" }]);
  forgetBlobs(new Set(["b"]));
  expect([...mediaUsage().byBlob.keys()]).toEqual(["ab"]);
  expect([forgottenSince("a", before), forgottenSince("b", before)]).toEqual([true, true]);
  expect([forgottenSince("a", Date.now() + 1), forgottenSince("c", 0)]).toEqual([false, false]);
});

test.each([
  ["audio/webm", "webm"],
  ["text/plain", "bin"],
  ["constructor", "bin"],
])("%s is kept as .%s", (mime, extension) => expect(extensionFor(mime)).toBe(extension));

async function cached(place: string, size: number, modifiedAt: number) {
  await writeFile(place, new Uint8Array(size));
  utimesSync(fileURLToPath(fileStore.addressOf(place)), modifiedAt, modifiedAt);
}
