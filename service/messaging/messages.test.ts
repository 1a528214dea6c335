/*
 * Plays through sending, catching up, history, editing, expiry, receipts and blocks with people
 * connected to a running service. A person's frames and events gather as they arrive, so tests
 * clear the frames where earlier ones would confuse the check. The service and its clock are
 * shared by all tests, so each joins people under new names, and time moved by one test has passed
 * for the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import { startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

test("a message whose answer got lost arrives once, with the first content", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // Frames from joining and from making the chat would spoil the exact order checked below.
  ana.frames = [];
  const messageId = ana.say(id, "first");
  // The same id is sent again with other content, as when a phone seals its message anew for a
  // second try.
  ana.say(id, "sealed anew", messageId);

  // The phone takes its own event for news when it comes before the answer.
  expect(ana.frames.map(({ type }) => type)).toEqual(["ok", "event", "ok"]);
  // The repeat is answered with the seq of the first sending, so it took no new number.
  expect(ana.frames[2]).toMatchObject({ seq: 1 });
  expect(ben.events).toHaveLength(1);
  const { messages } = await ben.api.conversations.messages(id, undefined, 50);
  expect(messages.map(({ content }) => content)).toEqual([{ type: "text", text: "first" }]);
});

test("refuses a content that is nested too deeply for phones to read", async () => {
  const [ana, ben] = await service.join("ana_deep", "ben_deep");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // 600 arrays within each other are only 1,200 characters of text, so it is the depth that gets
  // this refused and not the length.
  const deep = JSON.parse("[".repeat(600) + "]".repeat(600));
  const message = { type: "message.send", id: uuidv7(), conversationId: id, kind: "text" } as const;
  const content = { type: "text", text: "x", y: deep };
  const answer = ana.request({ ...message, content, clientTs: new Date().toISOString() });
  expect(answer).toBe("payload_too_large");
  // The refusal comes before anything is stored or sent on.
  expect(ben.events).toEqual([]);
});

test("who was away catches up 500 events page by page without a hole", async () => {
  const [ana, ben] = await service.join("ana2", "ben2");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  ben.disconnect();
  // Ben is away for all of these, so he has to fetch them afterwards.
  for (let count = 1; count <= 500; count++) ana.say(id, String(count));

  // With seq 0 he says that he has seen nothing of this chat yet.
  ben.connect([{ conversationId: id, seq: 0 }]);
  // Connecting brings just the first page of events. The phone has to ask for the others itself.
  expect(ben.frames.map(({ type }) => type)).toEqual(["snapshot", "events", "sync.done"]);
  // Pages hold 200 events, so the next ones start after 200 and after 400. The last brings the
  // remaining 100 and says that no more follow.
  for (const afterSeq of [200, 400]) ben.send({ type: "events.fetch", conversationId: id, afterSeq });
  const pages = ben.received("events");
  expect(pages.map(({ hasMore }) => hasMore)).toEqual([true, true, false]);
  // Comparing with 1 to 500 in order shows a gap, a repeat or a wrong order alike.
  expect(pages.flatMap(({ events }) => events.map(({ seq }) => seq))).toEqual(
    Array.from({ length: 500 }, (_, index) => index + 1),
  );
});

test("history comes in pages with its reactions, the newest page first", async () => {
  const [ana, ben] = await service.join("ana3", "ben3");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const ids = ["a", "b", "c", "d", "e"].map((text) => ana.say(id, text));
  for (const messageId of ids) ben.request({ type: "reaction.set", messageId, emoji: "👍" });
  ben.request({ type: "reaction.set", messageId: ids[4], emoji: "👍" }); // no second event

  const newest = await ben.api.conversations.messages(id, undefined, 3);
  // The seq of the oldest message on the first page is the next limit, and is itself left out: c,
  // d and e are 3 to 5, so asking before 3 gives a and b.
  const rest = await ben.api.conversations.messages(id, newest.messages[0].seq, 3);
  expect([newest, rest].map((page) => page.messages.map((message) => message.id))).toEqual([
    ids.slice(2),
    ids.slice(0, 2),
  ]);
  // Each page brings only the reactions to its own messages.
  expect([newest, rest].map((page) => page.reactions.length)).toEqual([3, 2]);
  expect([newest.hasMore, rest.hasMore]).toEqual([true, false]);
  // Five messages and five reactions make ten events. The repeated reaction would have made an
  // eleventh.
  expect(ana.events.at(-1)?.seq).toBe(10);
});

test.each(["deleted", "expired"])("a %s message leaves its words nowhere", async (end) => {
  const [ana, ben] = await service.join(`ana_${end}`, `ben_${end}`);
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // The chat's messages now last 30 seconds, and the clock moves by 31 below. In the other case
  // the deletion comes first.
  await ana.api.conversations.setExpiry(id, 30);
  const messageId = ana.say(id, "a secret");
  // The words now stand in the message's row and in two events, one for the sending and one for
  // the edit, and all three must lose them.
  ana.request({ type: "message.edit", messageId, content: { type: "text", text: "a secret, edited" } });
  ben.request({ type: "message.pin", messageId, pinned: true });
  if (end === "deleted") ana.request({ type: "message.delete", messageId });
  else service.controls!.clock(31_000);

  // Starting again from 0 makes the service send the chat's kept events anew, as to a phone that
  // was away.
  ben.connect([{ conversationId: id, seq: 0 }]);
  const { messages } = await ben.api.conversations.messages(id, undefined, 10);
  // The message keeps its place in the history, empty and marked as deleted.
  expect(messages).toMatchObject([{ id: messageId, content: {}, deletedAt: expect.any(String) }]);
  expect(ben.received("snapshot")[0].conversations[0].pins).toEqual([]);
  // Both texts contain the word, so one search through frames and history covers the first content
  // and the edited one.
  expect(JSON.stringify([ben.frames, messages])).not.toContain("secret");
});

test("only the author edits, only for a day, and nobody writes the service's own messages", async () => {
  const [ana, ben] = await service.join("ana4", "ben4");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const messageId = ana.say(id, "helo");
  const edit = { type: "message.edit" as const, messageId, content: { type: "text", text: "hello" } };
  expect(ben.request(edit)).toBe("forbidden");
  // A direct chat has no admins, so Ben cannot delete Ana's message either.
  expect(ben.request({ type: "message.delete", messageId })).toBe("forbidden");
  expect(ana.request(edit)).toMatchObject({ type: "ok" });
  // An hour more than a day has passed, and the edit that was accepted before is now too late.
  service.controls!.clock(25 * 60 * 60 * 1000);
  expect(ana.request(edit)).toBe("forbidden");
  // The id has to be a new one. With the id of the stored message, this would count as a repeat of
  // it.
  const call = { id: messageId.replace(/^./, "f"), conversationId: id, kind: "call" as const, content: {} };
  expect(ana.request({ type: "message.send", ...call, clientTs: new Date().toISOString() })).toBe(
    "bad_request",
  );
});

test("read marks rise to what there is, and are shown only between people who share theirs", async () => {
  const [ana, ben] = await service.join("ana5", "ben5");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  ana.say(id, "one");
  // There is only one message, so the mark stops at 1. A mark of 999 would have counted the coming
  // messages as read.
  ben.request({ type: "read", conversationId: id, seq: 999 });
  expect(ana.received("receipt").at(-1)).toMatchObject({ userId: ben.userId, readSeq: 1 });

  await ana.api.me.update({ sendReadReceipts: false });
  ana.say(id, "two");
  ana.frames = [];
  ben.request({ type: "read", conversationId: id, seq: 2 });
  // A receipt without the read mark would still have told Ana that Ben read something, so she gets
  // none at all.
  expect(ana.received("receipt")).toEqual([]);
  ben.send({ type: "ack", conversationId: id, seq: 2 });
  // Delivery is still told to somebody who does not share, with the read mark left null.
  expect(ana.received("receipt")).toMatchObject([{ deliveredSeq: 2, readSeq: null }]);
  ana.connect();
  const { members } = ana.received("snapshot")[0].conversations[0];
  // The snapshot must hide it as well, or connecting again would reveal what the receipts keep
  // back.
  expect(members.find(({ userId }) => userId === ben.userId)?.readSeq).toBeNull();
});

test("a block closes the direct chat both ways and hides presence, until it is lifted", async () => {
  const [ana, ben] = await service.join("ana6", "ben6");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // Both switch it on, since presence is not assumed to be shared.
  for (const person of [ana, ben]) await person.api.me.update({ sharesPresence: true });
  expect(ana.received("presence").at(-1)?.presence).toMatchObject([{ userId: ben.userId, online: true }]);

  await ben.api.blocks.block(ana.userId);
  expect(ben.received("blocks").at(-1)?.userIds).toEqual([ana.userId]);
  // Ana is told that Ben's presence is hidden, not that he went offline.
  expect(ana.received("presence").at(-1)?.presence).toMatchObject([{ userId: ben.userId, hidden: true }]);
  ana.frames = [];
  ben.disconnect();
  ben.connect();
  // Ben goes and comes back, and Ana receives no frame that would give it away.
  expect(ana.frames).toEqual([]);
  // The block works both ways: Ben, who set it, cannot write here either.
  ana.say(id, "hello?");
  ben.say(id, "oh");
  expect([ana, ben].map((person) => person.received("error").at(-1)?.code)).toEqual([
    "forbidden",
    "forbidden",
  ]);

  await ben.api.blocks.unblock(ana.userId);
  ana.say(id, "hello");
  // The message refused during the block is not delivered later. Ben's one event is the one sent
  // after it was lifted.
  expect(ben.events).toHaveLength(1);
});
