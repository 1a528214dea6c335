/*
 * Checks how address parameters become an album: a message that shows the file goes first, the
 * parameters count only when none is found, and a local address only if it lies in the app's own
 * places. The tests share one database in memory, so messages added by one are still there for the
 * next.
 */
import { eq } from "drizzle-orm";
import { expect, test } from "vitest";
import { openDatabase } from "../../db/openDatabase";
import { messages } from "../../db/schema/chats";
import { addChat, addMessage } from "../../db/testing/rows";
import { itemNow } from "../../media-pipeline/findAlbum";
import { OUTBOX } from "../../media-pipeline/staging";
import { writeFile } from "../../media-pipeline/testing/files";
import { fileStore } from "../../platform/fileStore";
import { albumFrom } from "./albumFrom";

const { db } = openDatabase(":memory:");

test("a file that no message shows is paged by itself", () => {
  // Without a type or kind in the address, the item counts as an image. Its size is 0, as
  // albumFrom takes none from the parameters.
  const receipt = { attachment: { blobId: "receipt", mime: "", size: 0 }, kind: "image" };
  expect(albumFrom(db, { blobId: "receipt" })).toMatchObject({
    conversationId: null,
    items: [receipt],
    index: 0,
  });
  expect(albumFrom(db, { blobId: "film", kind: "video", mime: "video/mp4" })?.items[0]).toMatchObject({
    attachment: { mime: "video/mp4" },
    kind: "video",
  });
});

test("what a message says of its file goes before the address", () => {
  addChat(db, "chat");
  const attachments = [{ blobId: "photo", mime: "image/jpeg", size: 1 }];
  addMessage(db, "message", 1, { kind: "image", content: { type: "image", attachments } });
  // The address speaks of a video with a copy on the phone. Neither gets into the album, whose
  // item is just what the message has.
  const album = albumFrom(db, { blobId: "photo", kind: "video", localUri: fileStore.addressOf("cache/x") });
  expect(album).toEqual({
    conversationId: "chat",
    messageId: "message",
    items: [{ attachment: attachments[0], kind: "image" }],
    index: 0,
  });
});

test("one's own photos are found after their upload, under the names they have by then", () => {
  const photos = (...blobIds: string[]) => ({
    type: "image",
    attachments: blobIds.map((blobId) => ({ blobId, mime: "image/jpeg", size: 1 })),
  });
  addMessage(db, "own", 2, { kind: "image", content: photos("placeholder1", "placeholder2") });
  const album = albumFrom(db, { blobId: "placeholder1" })!;
  // Asks anew at each call, but with the album as it was opened. The new name can be found because
  // message and position stay the same.
  const second = () => itemNow(db, album, 1).attachment.blobId;
  expect(second()).toBe("placeholder2");
  db.update(messages)
    .set({ content: photos("blob1", "blob2") })
    .where(eq(messages.id, "own"))
    .run();
  expect(second()).toBe("blob2");
  // Uploaded while its page opened.
  const late = albumFrom(db, { blobId: "placeholder2", localUri: "outbox/x", messageId: "own", place: "1" });
  // No message has placeholder2 any more, so the search by name finds nothing. Message "own" and
  // place "1", turned into the number 1, lead to the second photo.
  expect(late?.items[late.index].attachment.blobId).toBe("blob2");
  // Deleted while it is looked at, it stays until the viewer closes.
  db.update(messages).set({ content: {} }).where(eq(messages.id, "own")).run();
  // The message has nothing at position 1 now, so the item comes from the album itself, with its
  // old name.
  expect(second()).toBe("placeholder2");
});

test("a link can't have any other file of the phone shown", async () => {
  const own = await writeFile("cache/camera/photo.jpg", "");
  // No message shows photo2, so the address is really looked at. For a file found in a message it
  // would be ignored.
  const localUri = (address: unknown) =>
    albumFrom(db, { blobId: "photo2", localUri: address })?.items[0].attachment.localUri;
  expect([own, `${OUTBOX}/photo.jpg`].map(localUri)).toEqual([own, `${OUTBOX}/photo.jpg`]);
  // Among them are paths that begin in a permitted place and climb out of it by "..", and a list,
  // which is what a parameter given twice becomes.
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
  // A refused address only costs the item its localUri. Without a usable blob name there is no
  // album at all.
  expect([["photo"], "../me", "", undefined].map((blobId) => albumFrom(db, { blobId }))).toEqual([
    ...[null, null, null, null],
  ]);
});
