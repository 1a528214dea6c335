/*
 * Imports generated pictures and archives through the real file store and preferences, then checks
 * the counts, the sentence shown to the person and the files left behind. The first tests cover
 * ordinary picks, the room that is left and a failing disk. The later ones change single bytes of
 * a valid archive to show that a bad entry or archive is skipped while the import goes on, and the
 * last one measures how long the event loop is blocked.
 */
import { strToU8, type Zippable, zipSync } from "fflate";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { usePrefsStore } from "../foundation/prefs";
import type { MySticker } from "../foundation/rules/stickerValues";
import { readFile, writeFile } from "../media-pipeline/testing/files";
import { fileStore } from "../platform/fileStore";
import { forgetPicked, importStickers, importSummary, MAX_STICKER_BYTES } from "./importStickers";
import { stickerFile } from "./myStickers";
import { picture, realSticker } from "./testing/pictures";

const mine = () => usePrefsStore.getState().myStickers;
/**
 * These have no hash, so no imported picture can count as one of them.
 */
const old = (count: number): MySticker[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `${index}`,
    file: `${index}.png`,
    width: 1,
    height: 1,
  }));

// The importer takes both the free room and the known hashes from the preferences.
beforeEach(() => usePrefsStore.getState().reset());
afterEach(() => {
  for (const folder of ["cache", "documents"]) fileStore.delete(folder);
});

let count = 0;
async function pick(content: Uint8Array, name = "sticker.webp") {
  return { uri: await writeFile(`cache/picked/${count++}`, content), name };
}

/** Packed, with a comment of a few letters at its end. */
function archive(files: Zippable) {
  // An archive without a comment ends in a two-byte comment length of 0. That is replaced by 5,
  // low byte first, and the five letters follow.
  const zip = zipSync(files);
  return pick(new Uint8Array([...zip.subarray(0, -2), 5, 0, ...strToU8("hello")]), "Chat.ZIP");
}

test("takes stickers from pictures and archives as they are, each once", async () => {
  const withEmoji = picture(512, 512, '{"emojis":["😂"]}');
  // Added are the first sticker, A.WEBP and the 1024 pixel picture; hi.webp repeats the first
  // one's bytes. Skipped are wide.webp, the picked file that is too large and the broken archive.
  // Entries with another ending, and large.webp by its stated size, are passed over without being
  // counted.
  const files = [
    await pick(realSticker("hi")),
    await archive({
      "chat.txt": strToU8("hello"),
      "photo.jpg": picture(10, 10),
      "stickers/": new Uint8Array(),
      "stickers/A.WEBP": withEmoji,
      "stickers/hi.webp": [realSticker("hi"), { level: 0 }],
      "large.webp": picture(10, 10, "", MAX_STICKER_BYTES + 1),
      "wide.webp": picture(1025, 10),
    }),
    await pick(picture(1024, 1024)),
    await pick(picture(10, 10, "", MAX_STICKER_BYTES + 1)),
    await pick(strToU8("no archive"), "broken.zip"),
  ];
  const result = await importStickers(files);
  expect(result).toEqual({ added: 3, already: 1, skipped: 3, full: false });
  expect(importSummary(result)).toBe(
    "3 stickers added to My stickers · 1 was there already · 3 were not stickers",
  );
  expect(mine().map(({ width, emoji }) => [width, emoji])).toEqual([
    [512, undefined],
    [512, ["😂"]],
    [1024, undefined],
  ]);
  expect(Buffer.compare(await readFile(stickerFile(mine()[0])), realSticker("hi"))).toBe(0);
  // The hash was kept with the sticker, so a later import recognises the same bytes.
  expect(importSummary(await importStickers([files[0]]))).toBe(
    "No new stickers: they were all in My stickers already.",
  );
  // With the picked copies gone the cache is empty, so the import left no work files there either.
  forgetPicked(files);
  expect(fileStore.list("cache")).toEqual([]);
});

test.each([
  [498, 2, "2 stickers added to My stickers · My stickers is full"],
  [500, 0, "My stickers is full: delete some to make room."],
])("with %i stickers there is room for %i more", async (before, added, summary) => {
  usePrefsStore.getState().set({ myStickers: old(before) });
  // Different edges make different bytes, so none of the four counts as a duplicate.
  const files = await Promise.all([1, 2, 3, 4].map((edge) => pick(picture(edge, edge))));
  const result = await importStickers(files);
  expect([result.added, importSummary(result), mine().length]).toEqual([added, summary, 500]);
  // The older stickers are all still there: the import stops at 500 instead of pushing them out.
  expect(mine().slice(added)).toEqual(old(before));
});

test("takes stickers whose names are in an old code", async () => {
  const zip = Buffer.from(zipSync({ "name.webp": picture(9, 9) }));
  // The name stands both before the file and in the directory, so both are replaced. The byte 0xf7
  // does not occur in valid UTF-8. The length stays the same, which keeps the archive's offsets
  // right, and ".webp" stays readable.
  for (let at = zip.indexOf("name"); at >= 0; at = zip.indexOf("name")) zip.set([0xf7, 0xbf, 0xbf, 0xbf], at);
  expect(await importStickers([await pick(zip, "a.zip")])).toMatchObject({ added: 1, skipped: 0 });
});

test("keeps what was taken before the disk was full", async () => {
  const files = await Promise.all([1, 2, 3].map((edge) => pick(picture(edge, edge))));
  // Taken before the spy replaces it, as the mock still opens real files through it.
  const { write } = fileStore;
  const writing = vi.spyOn(fileStore, "write").mockImplementation(async (place) => {
    const file = await write(place);
    // Pictures are written one after another, so the count tells which one this is: the third gets
    // a file that refuses its bytes.
    return writing.mock.calls.length < 3
      ? file
      : { ...file, append: () => Promise.reject(new Error("Full")) };
  });
  await expect(importStickers(files)).rejects.toThrow("Full");
  writing.mockRestore();
  expect(mine().map(({ width }) => width)).toEqual([1, 2]);
  // The cancelled third file leaves nothing in the folder.
  expect(fileStore.list("documents/stickers").map(({ name }) => name)).toEqual(
    mine().map(({ file }) => file),
  );
});

/** Changes what the archive says of its only file: in its own header and, 4 bytes less far in, before the file. */
function lie(zip: Uint8Array, field: number, value: number) {
  const view = new DataView(zip.buffer, zip.byteOffset, zip.length);
  // The end record is 22 bytes long when there is no comment, and the directory's offset starts 6
  // bytes before its end. This works only for archives without a comment.
  const directory = view.getUint32(zip.length - 6, true);
  view.setUint32(directory + field, value, true);
  return zip;
}
/**
 * Where these fields lie within a directory entry, counted in bytes from its start.
 */
const [METHOD, COMPRESSED_SIZE, SIZE, OFFSET] = [10, 20, 24, 42];
/**
 * 20 MiB when unpacked. The stated 500,000 bytes are below the limit for a sticker, so the entry
 * gets past the size check and the unpacking itself has to notice.
 */
const bomb = () => zipSync({ "a.webp": picture(9, 9, "", 20 * 1024 * 1024) }, { level: 9 });

test.each<[string, () => Uint8Array]>([
  ["unpacks to far more than it says", () => lie(bomb(), SIZE, 500_000)],
  ["unpacks to less than it says", () => lie(zipSync({ "a.webp": picture(9, 9) }), SIZE, 90)],
  [
    "says to be packed into gigabytes",
    () => lie(zipSync({ "a.webp": picture(9, 9) }), COMPRESSED_SIZE, 0xfffffff0),
  ],
  ["lies outside the file", () => lie(zipSync({ "a.webp": picture(9, 9) }), OFFSET, 0xfffffff0)],
  ["is packed in an unknown way", () => lie(zipSync({ "a.webp": picture(9, 9) }), METHOD, 12)],
  ["is an archive itself", () => zipSync({ "a.webp": zipSync({ "b.webp": picture(9, 9) }) })],
])("skips a sticker that %s", async (_name, zip) => {
  // Comes after the bad archive, so adding it proves that the import went on.
  const good = await pick(picture(5, 5));
  expect(await importStickers([await pick(zip(), "a.zip"), good])).toMatchObject({ added: 1, skipped: 1 });
});

// The damage, in turn: the end record is cut off; 9 extra bytes shift what the offsets point to;
// the low byte of the file count, 12 bytes from the end, becomes 200; more bytes follow than the
// 65,535 a comment can have; a count of 0xffff stands for the Zip64 format.
test.each<[string, (zip: Uint8Array) => Uint8Array]>([
  ["ends too early", (zip) => zip.subarray(0, -30)],
  ["has its directory elsewhere", (zip) => new Uint8Array(Buffer.concat([Buffer.alloc(9), zip]))],
  ["counts more files than it has", (zip) => zip.with(zip.length - 12, 200)],
  ["has a comment that hides its end", (zip) => new Uint8Array(Buffer.concat([zip, Buffer.alloc(65_536)]))],
  ["needs the large format", (zip) => zip.with(zip.length - 12, 255).with(zip.length - 11, 255)],
])("skips an archive that %s", async (_name, damage) => {
  const zip = damage(zipSync({ "a.webp": picture(9, 9) }));
  expect(await importStickers([await pick(zip, "a.zip")])).toMatchObject({ added: 0, skipped: 1 });
});

test("60,000 files that are no pictures never hold the screen up", async () => {
  const text = strToU8("no picture, ".repeat(5));
  const files: Zippable = Object.fromEntries(Array.from({ length: 60_000 }, (_, n) => [`${n}.webp`, text]));
  const zip = await pick(zipSync({ ...files, "last.webp": picture(9, 9) }, { level: 0 }), "a.zip");
  const start = performance.now();
  const turns = [start];
  // The timer can fire only when the import lets the event loop go on, so gaps between its times
  // show how long the loop was held.
  const watch = setInterval(() => turns.push(performance.now()), 1);
  const result = await importStickers([zip]);
  clearInterval(watch);
  expect(result).toEqual({ added: 1, already: 0, skipped: 60_000, full: false });
  const waits = turns.slice(1).map((turn, index) => turn - turns[index]);
  // Compared with the whole duration, so that the speed of the machine matters less.
  expect(Math.max(...waits)).toBeLessThan((performance.now() - start) / 4);
});
