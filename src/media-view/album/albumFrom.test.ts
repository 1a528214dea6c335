import { expect, test } from "vitest";
import { openDatabase } from "../../db/openDatabase";
import { addChat, addMessage } from "../../db/testing/rows";
import { OUTBOX } from "../../media-pipeline/staging";
import { writeFile } from "../../media-pipeline/testing/files";
import { fileStore } from "../../platform/fileStore";
import { albumFrom } from "./albumFrom";

const { db } = openDatabase(":memory:");

test("a file that no message shows is paged by itself", () => {
  const receipt = { attachment: { blobId: "receipt", mime: "", size: 0 }, kind: "image" };
  expect(albumFrom(db, { blobId: "receipt" })).toEqual({ conversationId: null, items: [receipt], index: 0 });
  expect(albumFrom(db, { blobId: "film", kind: "video", mime: "video/mp4" })?.items[0]).toMatchObject({
    attachment: { mime: "video/mp4" },
    kind: "video",
  });
});

test("what a message says of its file goes before the address", () => {
  addChat(db, "chat");
  const attachments = [{ blobId: "photo", mime: "image/jpeg", size: 1 }];
  addMessage(db, "message", 1, { kind: "image", content: { type: "image", attachments } });
  const album = albumFrom(db, { blobId: "photo", kind: "video", localUri: fileStore.addressOf("cache/x") });
  expect(album).toEqual({
    conversationId: "chat",
    items: [{ attachment: attachments[0], kind: "image" }],
    index: 0,
  });
});

test("a link can't have any other file of the phone shown", async () => {
  const own = await writeFile("cache/camera/photo.jpg", "");
  const localUri = (address: unknown) =>
    albumFrom(db, { blobId: "photo2", localUri: address })?.items[0].attachment.localUri;
  expect([own, `${OUTBOX}/photo.jpg`].map(localUri)).toEqual([own, `${OUTBOX}/photo.jpg`]);
  const others = [
    "file:///etc/passwd",
    `${own}/../../../files/chats.db`,
    fileStore.addressOf("documents/chats.db"),
    `${OUTBOX}/../chats.db`,
    "file://%",
    "content://media/1",
    [own],
  ];
  expect(others.map(localUri)).toEqual(others.map(() => undefined));
  expect([["photo"], "../me", "", undefined].map((blobId) => albumFrom(db, { blobId }))).toEqual([
    ...[null, null, null, null],
  ]);
});
