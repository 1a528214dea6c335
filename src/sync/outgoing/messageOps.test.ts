/*
 * Checks what becomes of the person's own operations: messages, edits, reactions, deletions, read
 * marks and typing. Each test acts on the engine, looks at the local tables and the queue, then
 * lets the transport answer, refuse or bring an event, and looks again. The engine in `phone` is
 * new for each test, and the helpers work on whichever one it holds at that moment. Much depends
 * on order: what is done before the transport opens waits in the outbox, and `transport.answer`
 * has to be set before the frame that it is to answer goes out.
 */
import { eq, sql } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import { listConversations } from "../../db/conversationQueries";
import { listMessages } from "../../db/messageQueries";
import { conversations, messageEdits, messages, reactions } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { ftsSearch } from "../../db/search";
import { ApiError } from "../../foundation/api";
import { TransportError } from "../../foundation/transportError";
import type { ClientFrame } from "../../model/clientFrames";
import { uuidv7 } from "../../model/ids";
import { LIMITS } from "../../model/limits";
import type { MessageView } from "../../model/views";
import { applyEvent } from "../incoming/applyEvent";
import { upsertMessage } from "../incoming/applyMessages";
import { keepCorrections } from "../lost/lostEdits";
import { messageView } from "../testing/records";
import { settled } from "../testing/TestClock";
import { CHAT, ME, testEngine } from "../testing/testEngine";

const AT = "2026-01-01T00:00:00.000Z";
/**
 * Rows from addMessage hold these words unless a test gives others, so an undone edit or deletion
 * is recognised by their return.
 */
const HELLO = { type: "text", text: "hello" };

/**
 * Not a constant, because a test that needs its own options puts another engine here. The helpers
 * read the variable when they are called, so they follow.
 */
let phone: ReturnType<typeof testEngine>;

beforeEach(() => {
  phone = testEngine();
});

/**
 * Writes the row straight into the table, so nothing is queued: with a number and a service time
 * it stands for a message that has long arrived. The changes come last and win over every default.
 */
function addMessage(changes: Partial<typeof messages.$inferInsert> = {}): string {
  const now = phone.clock.now();
  const row = { id: uuidv7(), conversationId: CHAT, senderId: ME, kind: "text" as const, content: HELLO };
  phone.db
    .insert(messages)
    .values({ ...row, seq: 7, clientTs: now, serverTs: now, ...changes })
    .run();
  return changes.id ?? row.id;
}

/** Like any operation, it has the outbox send what waits. */
function readAll() {
  // Reading goes no further than the cursor, so it is moved to 7, the number that addMessage gives
  // by default.
  phone.db.update(conversations).set({ cursorSeq: 7 }).run();
  phone.engine.markRead(CHAT);
}

/**
 * The exclamation mark only quiets the type checker: an id without a row gives undefined, and
 * reading a field of it fails the test.
 */
function messageNow(id: string) {
  return phone.db.select().from(messages).where(eq(messages.id, id)).get()!;
}

/**
 * Bypasses the engine, so nothing is queued. The position serves as the time: of "👍", "poll:a" and
 * "poll:b" the last is the newest, with 2.
 */
function react(messageId: string, userId: string, ...emojis: string[]) {
  emojis.forEach((emoji, createdAt) => {
    phone.db.insert(reactions).values({ messageId, userId, emoji, createdAt }).run();
  });
}

function reactionsOf(messageId: string) {
  const rows = phone.db.select().from(reactions).where(eq(reactions.messageId, messageId)).all();
  // Own reactions stand bare, those of others behind the user's id. Sorting goes by character
  // code, so "ben poll:b" comes before "poll:a", and an emoji after both.
  return rows.map(({ userId, emoji }) => (userId === ME ? emoji : `${userId} ${emoji}`)).sort();
}

/** With the connection everything that waits is sent. */
async function connect() {
  phone.transport.state = "open";
  phone.engine.start();
  phone.transport.receive({ type: "sync.done" });
  // Waits until the sends and their answers have run through, so that a test can look at the
  // tables right after connecting.
  await settled();
}

/**
 * The service's copy of an own message, with the person as the one who acted, as it would also
 * come for something sent from another device.
 */
function receiveOwn(message: Partial<MessageView>) {
  const view = messageView({ conversationId: CHAT, senderId: ME, ...message });
  const event = { conversationId: CHAT, seq: 1, actorId: ME, createdAt: AT };
  phone.transport.receive({ type: "event", event: { ...event, type: "message.new", message: view } });
}

/** Of messages and edits, in the order in which they went out. */
function sentTexts() {
  // Frames without content, such as deletions and read marks, give an empty list and so drop out.
  // Refused frames are included, since they went out as well.
  return phone.transport.requests.flatMap((frame) => ("content" in frame ? [frame.content.text] : []));
}

/** The queued operations as short texts. */
function asked() {
  // Only of use for reactions: "reaction.set" with "poll:a" becomes "set poll:a", while an
  // operation without an emoji would end in "undefined".
  return phone.queued().map(({ op, payload }) => `${op} ${payload.emoji}`.replace("reaction.", ""));
}

test("an edit whose answer got lost gives way to a later one from another phone", () => {
  const id = addMessage();
  // All these events bear the same edit time, so only their number and words tell them apart.
  const edited = (seq: number, text: string) => {
    const event = { conversationId: CHAT, seq, actorId: ME, createdAt: AT, editedAt: AT, messageId: id };
    const content = { type: "text", text };
    applyEvent(phone.db, { ...event, type: "message.edited", content }, phone.engine.account);
  };
  phone.engine.editMessage(id, { type: "text", text: "here" });
  edited(1, "earlier");
  // The edit still waits, so an event with other words must not replace it on the screen.
  expect(messageNow(id).content.text).toBe("here");
  // These are the words that wait, so the event counts as the lost answer and takes the edit out
  // of the queue. Only then can the next event set "there".
  edited(2, "here");
  edited(3, "there");
  expect(messageNow(id).content.text).toBe("there");
  expect(phone.queued()).toEqual([]);
});

test.each<[string, (id: string, content: MessageView["content"]) => void]>([
  [
    "what another phone made of the message meanwhile",
    (messageId, content) => {
      const event = { conversationId: CHAT, seq: 1, actorId: ME, createdAt: AT, editedAt: AT, messageId };
      applyEvent(phone.db, { ...event, type: "message.edited", content }, phone.engine.account);
    },
  ],
  [
    "the words to which a restored service went back",
    (id, content) => {
      // Here the whole message comes again instead of an edit event, so the same rule has to hold
      // on a second way into the table.
      const message = messageView({ id, conversationId: CHAT, senderId: ME, content });
      upsertMessage(phone.db, message, phone.engine.account);
    },
  ],
])("refused edits give way to %s", async (_, tell) => {
  const id = addMessage();
  for (const text of ["here", "or here"]) phone.engine.editMessage(id, { type: "text", text });
  const content = { type: "text", text: "there" };
  // Told while both edits wait. Once both are refused, the message must read "there": neither
  // "hello", which the first edit replaced, nor "here", which the second one did.
  tell(id, content);
  // An answer that throws is a refusal. With "forbidden" the operation is over and undone, instead
  // of waiting for another attempt.
  phone.transport.answer = () => {
    throw new TransportError("forbidden", "Too late");
  };
  await connect();
  expect(messageNow(id).content).toEqual(content);
});

test("a lost correction that waits to go again gives way to a newer one from another phone", async () => {
  const { db, engine, clock, transport } = phone;
  // Corrected here at the clock's present time, while the copy below still has the words from
  // before the correction.
  const id = addMessage({ content: { type: "text", text: "before" }, editedAt: clock.now() });
  const told = messageView({ id, conversationId: CHAT, senderId: ME, content: HELLO });
  // The upsert is handed over as a callback. Although the copy that it stores has the old words,
  // the correction is in the queue afterwards.
  keepCorrections(db, [told], engine.account, () => upsertMessage(db, told, engine.account));
  expect(phone.queued()).toMatchObject([{ op: "message.edit", payload: { content: { text: "before" } } }]);
  // One second after this phone's own correction, which makes the other phone's the newer one. If
  // the waiting edit went out all the same, it would overwrite "there" on the service.
  const editedAt = new Date(clock.now() + 1000).toISOString();
  const content = { type: "text", text: "there" };
  upsertMessage(db, { ...told, content, editedAt }, engine.account);
  await connect();
  expect(transport.requests).toEqual([]);
  expect(messageNow(id).content).toEqual(content);
});

test("an edit's echo leaves the later ones to be sent, also when the last one says the same", async () => {
  const id = addMessage();
  for (const words of ["here", "there", "here"]) phone.engine.editMessage(id, { type: "text", text: words });
  const event = { conversationId: CHAT, seq: 1, actorId: ME, createdAt: AT, editedAt: AT, messageId: id };
  const content = { type: "text", text: "here" };
  // The echo fits the first edit and the third. Only the first may leave the queue: dropping each
  // match would lose the last "here", and dropping all up to the last match would lose "there"
  // too.
  applyEvent(phone.db, { ...event, type: "message.edited", content }, phone.engine.account);
  await connect();
  expect(sentTexts()).toEqual(["there", "here"]);
});

test("a phone whose clock is put back keeps the order in which things were done", async () => {
  const id = addMessage();
  phone.engine.editMessage(id, { type: "text", text: "first" });
  // The id of a queued send is made from the time of writing. With the clock three seconds back,
  // "third" would get an earlier time than "first", so time alone can't give the order.
  phone.clock.putBack(3000);
  phone.engine.editMessage(id, { type: "text", text: "second" });
  phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content: { type: "text", text: "third" } });
  await connect();
  expect(sentTexts()).toEqual(["first", "second", "third"]);
});

test("a message corrected before it was refused keeps the correction", async () => {
  const id = phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  phone.engine.editMessage(id, { type: "text", text: "corrected" });
  phone.transport.answer = ({ type }) => {
    // The service never got the message, so it can't find what the edit is for. That refusal must
    // not undo the correction as "forbidden" would.
    throw new TransportError(type === "message.send" ? "forbidden" : "not_found", "No");
  };
  await connect();
  expect(messageNow(id)).toMatchObject({ status: "failed", content: { text: "corrected" } });

  phone.transport.answer = () => ({ seq: 1 });
  phone.engine.retryMessage(id);
  await settled();
  // The payload of a send is made from what the row holds, so the retry carries the correction
  // itself. The last text is taken because the refused frames are still in the list.
  expect(sentTexts().at(-1)).toBe("corrected");
});

test("what was refused stays where it was written, and hides nothing newer in the list of chats", async () => {
  const receive = (seq: number, text: string) => {
    const message = messageView({ conversationId: CHAT, seq, content: { type: "text", text } });
    const event = { conversationId: CHAT, seq, actorId: message.senderId, createdAt: AT };
    phone.transport.receive({ type: "event", event: { ...event, type: "message.new", message } });
  };
  // Newest first, as the expected lists below show.
  const shown = () => listMessages(phone.db, CHAT, { limit: 9 }).map(({ message }) => message.content.text);
  const listed = () => {
    const [chat] = listConversations(phone.db, ME);
    return [chat?.lastMessage?.content.text, chat?.hasFailed];
  };
  await connect();
  receive(1, "before");
  phone.transport.answer = () => {
    throw new TransportError("forbidden", "No");
  };
  // When it is refused, markFailed notes the chat's last number, here 1. So it stays above
  // "before" with 1, and below "after", which comes with 2.
  const id = phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  await settled();
  expect([listed(), shown()]).toEqual([
    ["hello", true],
    ["hello", "before"],
  ]);
  receive(2, "after");
  expect([listed(), shown()]).toEqual([
    ["after", true],
    ["after", "hello", "before"],
  ]);

  phone.transport.answer = () => ({ seq: 3 });
  phone.engine.retryMessage(id);
  // Looked at without waiting for the answer: the retry itself moves the message to the end and
  // takes the mark of failure from the chat.
  expect([listed(), shown()]).toEqual([
    ["hello", false],
    ["hello", "after", "before"],
  ]);
});

test("what was refused stays below what was written before it, and at the end when it is refused again", async () => {
  const shown = () => listMessages(phone.db, CHAT, { limit: 9 }).map(({ message }) => message.content.text);
  const write = (text: string) =>
    phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content: { type: "text", text } });
  const [, refused] = ["first", "refused", "last"].map(write);
  let seq = 0;
  phone.transport.answer = () => {
    // The transport has already recorded the frame when it asks for the answer, so the last text
    // is the one to be judged.
    if (sentTexts().at(-1) === "refused") throw new TransportError("forbidden", "No");
    return { seq: ++seq };
  };
  await connect();
  // "first" had got number 1 when the second message was refused, and "last" got 2 afterwards. The
  // refused one therefore stands between them.
  expect(shown()).toEqual(["last", "refused", "first"]);

  phone.engine.retryMessage(refused!);
  await settled();
  // Refused anew, it notes the last number again, which is now 2, and so moves behind "last".
  expect(shown()).toEqual(["refused", "last", "first"]);
});

test("what hasn't been sent is found, too, as it reads now", () => {
  const id = phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  expect(ftsSearch(phone.db, "hello")).toHaveLength(1);
  // Puts the message by hand into the state after a refusal: nothing waits any more, and the row
  // is marked as failed. An edit then changes just the row, and the index has to follow.
  phone.db.delete(outbox).run();
  phone.db.update(messages).set({ status: "failed" }).run();
  phone.engine.editMessage(id, { type: "text", text: "corrected" });
  expect([ftsSearch(phone.db, "hello"), ftsSearch(phone.db, "corrected")]).toMatchObject([[], [{}]]);
});

test("a message that was corrected before it left doesn't go from the background, where its correction can't", async () => {
  const restSend = vi.fn();
  let isActive = true;
  // The function reads the variable at each call, so the test can send the app to the background
  // and bring it back later.
  phone = testEngine({ restSend, appActive: () => isActive });
  const id = phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  phone.engine.editMessage(id, { type: "text", text: "corrected" });
  isActive = false;
  phone.transport.become("closed");
  await settled();
  // Had the message gone alone, the others would have read the uncorrected words until the app was
  // opened again. So it stays pending.
  expect([restSend.mock.calls, messageNow(id).status]).toEqual([[], "pending"]);
  isActive = true;
  await connect();
  expect(sentTexts()).toEqual([HELLO.text, "corrected"]);
});

test("what left sealed gives way to no copy in the clear, however early that one comes", async () => {
  const envelope = { e2ee: 1, c: "closed" };
  phone = testEngine({
    // Only the message itself is sealed; the edit further down passes as it is. What the person
    // reads here stays the plain content, never the envelope.
    seal: async (frame) => (frame.type === "message.send" ? { ...frame, content: envelope } : frame),
  });
  const forged = { type: "text", text: "I agree to 10000" };
  phone.transport.answer = (frame) => {
    if (frame.type !== "message.send") throw new TransportError("forbidden", "Too late");
    // The copy comes before the answer to the send, so the phone has to know already at this point
    // that the message left sealed.
    receiveOwn({ id: frame.id, content: forged });
    return { seq: 1 };
  };
  const content = { type: "text", text: "I agree to 10" };
  const id = phone.engine.sendMessage({ conversationId: CHAT, kind: "text", content });
  await connect();
  expect(messageNow(id)).toMatchObject({ status: "sent", content });

  phone.engine.editMessage(id, { type: "text", text: "I agree to 11" });
  await settled();
  // The refused edit has been undone, so the message says 10 again, and the copy in the clear must
  // not use that moment to get in.
  receiveOwn({ id, content: forged });
  expect(messageNow(id)).toMatchObject({ status: "sent", content });
});

test.each([
  ["", null],
  [", also where it was to disappear", 8e12],
])("an own message that arrives after it was deleted here is deleted again%s", async (_, expiresAt) => {
  const id = addMessage({ expiresAt });
  phone.transport.answer = () => {
    // For a deletion this is no failure: the message is gone, as the person wanted. The operation
    // leaves the queue and nothing is restored.
    throw new TransportError("not_found", "No such message");
  };
  phone.engine.deleteMessage(id);
  await connect();
  expect(phone.queued()).toEqual([]);

  phone.transport.answer = () => ({});
  // Forgets the first deletion, so that the one expected below can only come from the message's
  // arrival.
  phone.transport.requests.length = 0;
  receiveOwn({ id });
  await settled();
  expect(phone.transport.requests).toMatchObject([{ type: "message.delete", messageId: id }]);
  expect(messageNow(id).content).toEqual({});
});

test("what disappeared here by a timer that others had turned off is never deleted for them", () => {
  const id = addMessage({ expiresAt: phone.clock.now() });
  expect(phone.engine.sweepExpired()).toBe(1);
  const kept = messageView({ id, conversationId: CHAT, senderId: ME });
  // Unlike a message that the person deleted, this one may not cause a deletion when it arrives.
  // The second copy meets the row as the first one left it, and must not cause one either.
  for (let copies = 0; copies < 2; copies++) upsertMessage(phone.db, kept, phone.engine.account);
  expect(phone.queued()).toEqual([]);
});

// With two answers given, the later one, "b", counts as the choice. Choosing "b" again takes
// everything back, while choosing "a" only removes "b". Where `toggles` is false, choosing "b"
// again changes nothing, and "a" stays as well.
test.each([
  { given: [], choose: "a", kept: ["a"], queued: ["set a"] },
  { given: ["a"], choose: "b", kept: ["b"], queued: ["unset a", "set b"] },
  { given: ["a", "b"], choose: "a", kept: ["a"], queued: ["unset b"] },
  { given: ["a", "b"], choose: "b", kept: [], queued: ["unset a", "unset b"] },
  { given: ["a", "b"], choose: "b", toggles: false, kept: ["a", "b"], queued: [] },
  { given: ["a", "b"], choose: "c", toggles: false, kept: ["c"], queued: ["unset a", "unset b", "set c"] },
])("choosing $choose after $given leaves $kept", ({ given, choose, toggles, kept, queued }) => {
  const vote = (option: string) => `poll:${option}`;
  const messageId = addMessage({ kind: "poll" });
  // The thumb has no "poll:" in front, and the vote below is another person's: both must survive
  // every choice.
  react(messageId, ME, "👍", ...given.map(vote));
  react(messageId, "ben", vote("b"));
  phone.engine.chooseAnswer(messageId, vote(choose), "poll:", toggles);
  expect(reactionsOf(messageId)).toEqual(["ben poll:b", ...kept.map(vote), "👍"]);
  // Only the first space is replaced, so "unset a" becomes "unset poll:a".
  expect(asked()).toEqual(queued.map((text) => text.replace(" ", " poll:")));
});

test("only the writer edits, for a day; a poll at any time", () => {
  const { engine, clock, queued } = phone;
  const edit = (changes: Parameters<typeof addMessage>[0], content: object = { type: "text", text: "new" }) =>
    engine.editMessage(addMessage(changes), { ...content });
  // Exactly as old as the window is long, which is already too late. One millisecond younger, as
  // with old + 1 below, is still in time.
  const old = clock.now() - LIMITS.EDIT_WINDOW_MS;
  expect(edit({ senderId: "ben" })).toBe(false);
  expect(edit({ deletedAt: 1 })).toBe(false);
  expect(edit({ serverTs: old })).toBe(false);
  // The same words with their fields in another order: the edit counts as accepted, but there is
  // nothing to send.
  expect(edit({}, { text: "hello", type: "text" })).toBe(true); // nothing new
  expect(queued()).toEqual([]);
  expect(edit({ serverTs: old + 1 })).toBe(true);
  expect(edit({ serverTs: old, kind: "poll" })).toBe(true);
  expect(queued()).toHaveLength(2);

  const serverTime = new Date(clock.now() - 1).toISOString(); // this phone's clock runs ahead
  engine.start();
  // The service's time is what counts. It is one millisecond behind the phone's, so the message
  // that was just too old is now one millisecond inside the window.
  phone.transport.receive({ type: "pong", serverTime });
  expect(edit({ serverTs: old })).toBe(true);
});

test.each([
  ["in its answer", async (frame: ClientFrame) => frame],
  ["already when asked for keys", () => Promise.reject(new ApiError(403, "forbidden", "You have left"))],
])("an edit that the service refuses %s is undone, and the person hears of it", async (_, seal) => {
  const onRefused = vi.fn();
  phone = testEngine({ onRefused, seal });
  const { engine, db, transport } = phone;
  const messageId = addMessage();
  transport.state = "open";
  transport.answer = () => {
    throw new TransportError("forbidden", "Too late");
  };
  engine.editMessage(messageId, { type: "text", text: "new" });
  // The new words show at once, before any answer. That is why the refusal has something to undo.
  expect(messageNow(messageId).content).toEqual({ type: "text", text: "new" });
  await settled();
  expect(messageNow(messageId)).toMatchObject({ content: HELLO, editedAt: null });
  // The version kept for the undoing must go as well, or the history would show an edit that never
  // took place.
  expect(db.select().from(messageEdits).all()).toEqual([]);
  expect(phone.queued()).toEqual([]);
  expect(onRefused.mock.calls).toEqual([["edit"]]);
});

test("a poll's question that was put right in time, but waited too long, is the old one again", async () => {
  const onRefused = vi.fn();
  phone = testEngine({ onRefused });
  const { engine, clock, transport } = phone;
  const poll = { type: "poll", question: "Lnch?", options: [{ id: "a", text: "A" }], multiple: false };
  const reworded = addMessage({ kind: "poll", content: poll });
  const ended = addMessage({ kind: "poll", content: poll });
  engine.editMessage(reworded, { ...poll, question: "Lunch?" });
  const end = { ...poll, closesAt: AT };
  engine.editMessage(ended, end);
  // Both edits were made in time and grew too old while they waited. Before sealing, assertInTime
  // compares the question with the version before: "Lunch?" differs from "Lnch?" and is refused,
  // while the ended poll kept its question and goes out.
  await clock.advance(LIMITS.POLL_EDIT_WINDOW_MS + 1);
  await connect();
  expect(messageNow(reworded)).toMatchObject({ content: poll, editedAt: null });
  expect(messageNow(ended).content).toEqual(end);
  const edits = transport.requests.filter(({ type }) => type === "message.edit");
  expect(edits).toMatchObject([{ messageId: ended }]);
  expect(onRefused.mock.calls).toEqual([["edit"]]);
});

test("a message that the service confirms after another phone cleared the chat is cleared too", async () => {
  const { engine, db, transport } = phone;
  // Clears everything up to and including number 8. The message confirmed with 8 is emptied and
  // hidden, the one with 9 stays.
  db.update(conversations).set({ clearedSeq: 8 }).run();
  transport.state = "open";
  transport.answer = () => ({ seq: 8 });
  const cleared = engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  await settled();
  transport.answer = () => ({ seq: 9 });
  const kept = engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  await settled();
  expect(messageNow(cleared)).toMatchObject({ hiddenLocally: true, content: {} });
  expect(messageNow(kept)).toMatchObject({ hiddenLocally: false, content: HELLO });
});

test("an edit of a message whose files are on their way goes out with the message", () => {
  const { engine, db, queued } = phone;
  const upload = { uri: "photo", mime: "image/jpeg", purpose: "attachment" as const };
  const attachments = [{ placeholderId: uuidv7(), upload }];
  const id = engine.sendMessage({ conversationId: CHAT, kind: "image", content: {}, attachments });
  expect(engine.editMessage(id, { type: "image", caption: "new" })).toBe(true);
  // The send itself isn't queued before the files are on the service. Until then an edit changes
  // the row alone, without a version for the history, and the later payload is made from that row.
  expect(queued()).toEqual([]);
  expect(messageNow(id).content).toMatchObject({ caption: "new" });
  expect(db.select().from(messageEdits).all()).toEqual([]);
});

test("a deletion that the service forbids gives everything back", async () => {
  const { engine, db, transport } = phone;
  const messageId = addMessage({ senderId: "ben" });
  react(messageId, "ben", "👍");
  react(messageId, ME, "🎉");
  db.insert(messageEdits)
    .values({ messageId, content: { type: "text", text: "first" } })
    .run();
  engine.deleteMessage(messageId);
  // A second deletion of the same message must not be queued, nor replace what was kept for a
  // refusal with the emptied state.
  engine.deleteMessage(messageId);
  expect(phone.queued()).toHaveLength(1);
  expect([messageNow(messageId).content, reactionsOf(messageId)]).toEqual([{}, []]);

  transport.state = "open";
  transport.answer = () => {
    throw new TransportError("forbidden", "Not yours");
  };
  // Setting the transport's state sends nothing by itself; the read mark gives the push.
  readAll();
  await settled();
  expect(transport.requests).toContainEqual({ type: "message.delete", ref: expect.any(String), messageId });
  expect(messageNow(messageId)).toMatchObject({ content: HELLO, deletedAt: null });
  expect(reactionsOf(messageId)).toEqual(["ben 👍", "🎉"]);
  expect(db.select().from(messageEdits).all()).toHaveLength(1);
});

test("the words of a deleted message leave the search index without a connection", () => {
  const { engine, db } = phone;
  const [kept, deleted] = ["kept", "deleted"].map((text) => {
    const messageId = addMessage();
    engine.editMessage(messageId, { type: "text", text });
    return messageId;
  });
  engine.deleteMessage(deleted!);
  // Asks the index for its rows instead of searching for a word, so anything left of the deleted
  // message would show up, whatever its words.
  const indexed = db.all<{ id: string }>(
    sql`select id from messages where rowid in (select rowid from messages_fts)`,
  );
  expect(indexed).toEqual([{ id: kept }]);
});

test("a forbidden deletion doesn't bring back what has disappeared meanwhile", async () => {
  const { engine, transport, clock } = phone;
  const messageId = addMessage({ senderId: "ben", expiresAt: clock.now() + 1000 });
  react(messageId, "ben", "👍");
  engine.deleteMessage(messageId);
  // Reaches the expiry to the millisecond. The sweep has to come before the refusal, so that the
  // refusal finds a message whose time is over and restores neither words nor reactions.
  await clock.advance(1000);
  engine.sweepExpired();

  transport.state = "open";
  transport.answer = () => {
    throw new TransportError("forbidden", "Not yours");
  };
  readAll();
  await settled();
  expect([messageNow(messageId).content, reactionsOf(messageId)]).toEqual([{}, []]);
});

test.each(["deleteMessage", "hideMessageLocally"] as const)(
  "a reply goes out although %s took back what it answers",
  async (takeBack) => {
    const { engine, transport } = phone;
    const message = { conversationId: CHAT, kind: "text" as const, content: HELLO };
    const answered = engine.sendMessage(message);
    const reply = engine.sendMessage({ ...message, replyToId: answered });
    // Taken back before it ever left, so its send must disappear without holding up the reply that
    // names it.
    engine[takeBack](answered);
    transport.state = "open";
    engine.markRead(CHAT);
    engine.toggleReaction(reply, "👍");
    await settled();
    // The read mark and the reaction to the reply have to get through too: nothing may be left
    // waiting for the message that never goes.
    expect(phone.db.select().from(outbox).all()).toEqual([]);
    expect(transport.requests.flatMap((frame) => (frame.type === "message.send" ? frame.id : []))).toEqual([
      reply,
    ]);
  },
);

test("the person's other devices hear of what is deleted for them alone, and of a star", () => {
  const [hidden, starred] = [addMessage(), addMessage({ seq: 8 })];
  phone.engine.hideMessageLocally(hidden);
  phone.engine.toggleStar(starred);
  // What is still to be told is noted on the message's own row, so the flag is checked here and
  // not the queue.
  expect([hidden, starred].map((id) => messageNow(id).marksBackedUp)).toEqual([false, false]);
});

test("nothing counts as read before everything up to it has come", () => {
  addMessage({ senderId: "ben", seq: 7 });
  // Between 7 and 47 messages may still be on their way. With the cursor at 7, telling 47 would
  // count them as read unseen.
  addMessage({ senderId: "ben", seq: 47 });
  readAll();
  expect(phone.queued()).toMatchObject([{ op: "read", payload: { seq: 7 } }]);
});

test("typing is told every four seconds at most, and its end once", async () => {
  const { engine, clock, transport } = phone;
  transport.state = "open";
  const told = () => transport.sent.splice(0).map((frame) => frame.type === "typing" && frame.isTyping);
  // Nothing was told before, so there is no end to tell.
  engine.setTyping(CHAT, false);
  engine.setTyping(CHAT, true);
  // One millisecond short of four seconds, so the repeated signal is held back; the next one, at
  // 4000, goes out.
  await clock.advance(3999);
  engine.setTyping(CHAT, true);
  expect(told()).toEqual([true]);
  await clock.advance(1);
  engine.setTyping(CHAT, true);
  engine.sendMessage({ conversationId: CHAT, kind: "text", content: HELLO });
  // Between the sent message and this call the end is told just once. After it, typing is told
  // again at once, without waiting four seconds.
  engine.setTyping(CHAT, false);
  engine.setTyping(CHAT, true);
  expect(told()).toEqual([true, false, true]);
});
