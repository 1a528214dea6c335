/*
 * Checks uploading, fetching, sharing and opening of files through requests to a running service.
 * All tests share the one service started before them, so each joins people under names of its
 * own. A file is first uploaded and then named in a message, which the send helper does. The last
 * test moves the shared clock by two weeks, so a test put after it would start from that later
 * time.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import { type Device, startService } from "../testing/people";
import { byteRange } from "./byteRange";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

/**
 * Gives the message's id when the service accepts it and the error code when it refuses, so a test
 * can compare the result with a code or build a path from it.
 */
const send = (from: Device, conversationId: string, kind: "viewonce" | "file", attachmentIds: string[]) => {
  const id = uuidv7();
  // dv names the sender's own device, as noteEnvelope remembers an envelope only when the device
  // belongs to the sender.
  const content = { e2ee: 1, sk: "key", it: 0, dv: from.id, n: "n", c: "c", sg: "sg" };
  const clientTs = new Date().toISOString();
  const answer = from.request({
    type: "message.send",
    id,
    conversationId,
    kind,
    content,
    clientTs,
    attachmentIds,
  });
  return typeof answer === "string" ? answer : id;
};

test("a file comes back as it was sent, whole or in parts, and only a sent one can be named", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // A width of "0" counts as unknown and comes back as null, while "20" is turned into the number
  // 20.
  const blob = await ana.upload("0123456789", {
    "x-width": "0",
    "x-height": "20",
    "content-type": "video/mp4",
  });
  expect(blob).toMatchObject({ size: 10, width: null, height: 20, mime: "video/mp4", thumbBlobId: null });
  expect(await (await ben.fetch(`/media/${blob.id}`)).text()).toBe("0123456789");
  // An open range runs to the last byte: of ten bytes, 7- gives the three at 7, 8 and 9.
  const part = await ben.fetch(`/media/${blob.id}`, { headers: { range: "bytes=7-" } });
  expect([part.status, part.headers.get("content-range"), await part.text()]).toEqual([
    206,
    "bytes 7-9/10",
    "789",
  ]);

  // One id that was never uploaded is enough to refuse the whole message, although the other file
  // exists.
  expect(send(ana, id, "file", [blob.id, uuidv7()])).toBe("bad_request");
  await expect(ana.api.me.update({ avatarBlobId: uuidv7() })).rejects.toMatchObject({ code: "bad_request" });
  const tooLarge = { "x-purpose": "sticker", "content-type": "image/webp" };
  // This is one byte more than 2 MiB, which is 2,097,152. The purpose decides the limit here,
  // before the picture's type is looked at.
  expect(await ana.upload("x".repeat(2_097_153), tooLarge)).toMatchObject({
    error: { code: "payload_too_large" },
  });
  // Somebody's message still shows it.
  await expect(ana.api.media.deleteSticker(blob.id)).rejects.toMatchObject({ code: "forbidden" });
});

// In the results the end is exclusive, so 0-3 becomes 0 to 4. An end past the file is cut to 10,
// and a start at 10 is beyond it. Ranges that run backwards or come in pairs give null, which
// sendFile answers with the whole file.
test.each([
  ["bytes=0-3", { start: 0, end: 4 }],
  ["bytes=8-99", { start: 8, end: 10 }],
  ["bytes=-3", { start: 7, end: 10 }],
  ["bytes=10-", "beyond"],
  ["bytes=5-2", null],
  ["bytes=0-1,4-5", null],
  [undefined, null],
])("reads the range %s of ten bytes", (header, range) => {
  expect(byteRange(header, 10)).toEqual(range);
});

test("a view-once photo opens once for each person, whatever device they take", async () => {
  const [ana, ben, cleo] = await service.join("ana2", "ben2", "cleo2");
  // The tablet is Ben's second device: what he opens on one must be closed on the other.
  const tablet = await service.signIn("ben2");
  const memberIds = [ben.userId, cleo.userId];
  const { id } = await ana.api.conversations.createGroup({ name: "Trip", memberIds });
  const blob = await ana.upload("sealed");
  const messageId = send(ana, id, "viewonce", [blob.id]);
  const opened = `/conversations/${id}/messages/${messageId}/opened`;
  const status = async (who: Device, path: string) => (await who.fetch(path)).status;

  // Asking for the meta does not count as opening. Only the POST does.
  expect(await status(tablet, `/media/${blob.id}/meta`)).toBe(200);
  // The second POST finds the opening already noted and still answers 204, so a phone may repeat
  // it after a lost answer.
  for (let time = 1; time <= 2; time++)
    expect((await ben.fetch(opened, { method: "POST" })).status).toBe(204);
  expect(await status(tablet, `/media/${blob.id}/meta`)).toBe(403);
  expect(await status(tablet, `/media/${blob.id}`)).toBe(403);
  for (const told of [tablet, ana])
    expect(told.events.at(-1)).toMatchObject({ type: "message.opened", messageId });
  // Cleo is neither the opener nor the sender, so the last event she gets says nothing of an
  // opening and names no actor.
  expect(cleo.events.at(-1)).toMatchObject({ type: "reaction.removed", actorId: null });

  // Whoever keeps reading to themselves opens unseen.
  await cleo.api.me.update({ sendReadReceipts: false });
  await cleo.fetch(opened, { method: "POST" });
  // Cleo's opening is recorded as well, but the list leaves her out because she does not share her
  // reading.
  expect(await (await ana.fetch(opened)).json()).toEqual({
    opens: [{ userId: ben.userId, openedAt: expect.any(String) }],
  });
  await expect(ben.api.media.copy(blob.id)).rejects.toMatchObject({ code: "forbidden" });
});

test("a view-once photo that nobody opened is gone after two weeks", async () => {
  const [ana, ben] = await service.join("ana3", "ben3");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const blob = await ana.upload("sealed");
  const messageId = send(ana, id, "viewonce", [blob.id]);
  // Two weeks are 1,209,600,000 ms. isOver counts the very moment of the limit as over, so no
  // extra millisecond is needed.
  service.controls!.clock(14 * 24 * 60 * 60 * 1000);
  expect((await ben.fetch(`/media/${blob.id}`)).status).toBe(404);
  const opened = `/conversations/${id}/messages/${messageId}/opened`;
  expect((await ben.fetch(opened, { method: "POST" })).status).toBe(404);
});
