import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { setApiToken } from "../foundation/api";
import { usePrefsStore } from "../foundation/prefs";
import { setApiUrl } from "../foundation/serverAddress";
import { SEALED_MIME } from "../media-pipeline/sealedFile";
import { sealFile } from "../media-pipeline/sealedMedia";
import { fileExists, resolveStaged, stagingFor } from "../media-pipeline/staging";
import { startBlobServer } from "../media-pipeline/testing/blobServer";
import { readFile, writeFile } from "../media-pipeline/testing/files";
import { uploadFile } from "../media-pipeline/transfer";
import { fileStore } from "../platform/fileStore";
import { ownStickerMessage, photoStickerOf, saveChatSticker } from "./chatStickers";
import { deleteSticker, keepSticker, stickerFile, stickerMime } from "./myStickers";

let server: Awaited<ReturnType<typeof startBlobServer>>;
beforeAll(async () => {
  server = await startBlobServer();
  await setApiUrl(server.url);
  setApiToken("token");
});
afterAll(() => server.close());
beforeEach(() => usePrefsStore.getState().reset());

const mine = () => usePrefsStore.getState().myStickers;
const keep = async (name: string) =>
  keepSticker({ uri: await writeFile(`cache/${name}`, name), width: 300, height: 200 });
const textOf = async (place: string) => Buffer.from(await readFile(place)).toString();

test.each([
  ["a.JPG", "jpg", "image/jpeg"],
  ["a.webp", "webp", "image/webp"],
  ["a.jpeg", "png", "image/png"],
  ["a.toString", "png", "image/png"],
])("keeps %s as a sticker of its own", async (name, ending, mime) => {
  const sticker = await keep(name);
  expect([sticker.file, stickerMime(sticker)]).toEqual([`${sticker.id}.${ending}`, mime]);
  expect([await textOf(stickerFile(sticker)), fileStore.size(`cache/${name}`)]).toEqual([name, name.length]);
});

test("the 501st sticker takes the place of the oldest", async () => {
  const oldest = await keep("oldest.png");
  const others = Array.from({ length: 499 }, (_, n) => ({
    id: `${n}`,
    file: `${n}.png`,
    width: 1,
    height: 1,
  }));
  usePrefsStore.getState().set({ myStickers: [...others, oldest] });
  const newest = await keep("newest.png");
  expect(mine()).toEqual([newest, ...others]);
  expect(fileStore.size(stickerFile(oldest))).toBeNull();
  deleteSticker(newest.id);
  deleteSticker("unknown");
  expect([mine(), fileStore.size(stickerFile(newest))]).toEqual([others, null]);
});

test("an own sticker goes out as a copy, and whoever gets it can keep it", async () => {
  const sticker = await keep("moving.webp");
  const { kind, content, attachments } = stagingFor((stage) => ownStickerMessage(sticker, stage));
  const [{ upload }] = attachments;
  expect(upload).toMatchObject({ mime: "image/webp", asIs: true, animated: true, width: 300, height: 200 });
  expect([fileExists(upload.uri), fileExists(stickerFile(sticker))]).toEqual([true, true]);

  const { uri, key, nonce } = await sealFile(upload.uri, "sealed");
  const sealed = await uploadFile({ uri, mime: SEALED_MIME, purpose: "attachment" });
  const plain = await uploadFile({
    uri: resolveStaged(upload.uri),
    mime: "image/webp",
    purpose: "attachment",
  });
  const received = { ...photoStickerOf({ kind, content })!, localUri: undefined };
  const kept = [
    await saveChatSticker({ ...received, blobId: sealed.id, key, nonce }),
    await saveChatSticker({ ...received, blobId: plain.id, width: undefined, height: "wide" as never }),
  ];
  expect(await Promise.all(kept.map((one) => textOf(stickerFile(one))))).toEqual([
    "moving.webp",
    "moving.webp",
  ]);
  expect(kept.map(({ width, height }) => [width, height])).toEqual([
    [300, 200],
    [512, 512],
  ]);
  await expect(saveChatSticker({ ...received, key })).rejects.toThrow("This sticker cannot be opened");
  expect(photoStickerOf({ kind, content: { ...content, pack: "tolvex" } })).toBeNull();
  expect(mine()).toHaveLength(3);
});
