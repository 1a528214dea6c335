import { eq, sql } from "drizzle-orm";
import { beforeEach, describe, expect, test } from "vitest";
import { createE2ee } from "../../crypto/core";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { conversationMembers, conversations, messages, pins, reactions } from "../../db/schema/chats";
import { liveShares, planExpenses } from "../../db/schema/places";
import { outbox, scheduledMessages } from "../../db/schema/queues";
import { api } from "../../foundation/endpoints";
import type { ConversationEvent } from "../../model/events";
import { uuidv7 } from "../../model/ids";
import { createSyncAccount, type SyncAccount } from "../account";
import { isoAt, messageView, NOON, planView } from "../testing/records";
import { applyEvent, applyEventsPage } from "./applyEvent";

type Distributed<Event> = Event extends ConversationEvent
  ? Omit<Event, "conversationId" | "seq" | "actorId" | "createdAt">
  : never;

const [me, ana, chat] = [uuidv7(), uuidv7(), uuidv7()];
let db: AppDatabase;
let account: SyncAccount;

beforeEach(() => {
  db = databaseWithChat();
  account = createSyncAccount(me, createE2ee({ session: () => null, keys: api.keys }), () => NOON);
});

function databaseWithChat() {
  const { db } = openDatabase(":memory:");
  db.insert(conversations)
    .values({ id: chat, kind: "group", createdAt: 0, updatedAt: 0, cursorSeq: 7 })
    .run();
  return db;
}

function event(seq: number, fields: Distributed<ConversationEvent>): ConversationEvent {
  return { conversationId: chat, seq, actorId: ana, createdAt: isoAt(seq), ...fields } as ConversationEvent;
}

function newMessage(seq: number, id = uuidv7(), senderId = ana) {
  const message = messageView({ id, senderId, conversationId: chat, seq, createdAt: isoAt(seq) });
  return event(seq, { type: "message.new", message });
}

/** The next event of the chat. */
function happens(fields: Distributed<ConversationEvent>) {
  expect(applyEvent(db, event(chatRow().cursorSeq + 1, fields), account)).toBe("applied");
}

const chatRow = () => db.select().from(conversations).where(eq(conversations.id, chat)).get()!;
const noticeContents = () =>
  db
    .select()
    .from(messages)
    .where(eq(messages.kind, "system"))
    .all()
    .map(({ content }) => content);

describe("order", () => {
  test.each([
    [7, "duplicate", 7],
    [8, "applied", 8],
    [9, "gap", 7],
  ])("after event 7, event %i is: %s", (seq, result, cursor) => {
    expect(applyEvent(db, newMessage(seq), account)).toBe(result);
    expect(chatRow().cursorSeq).toBe(cursor);
    expect(db.select().from(messages).all()).toHaveLength(cursor - 7);
  });

  test("an event of a chat that is not here changes nothing", () => {
    const elsewhere = { ...newMessage(8), conversationId: uuidv7() };
    expect(applyEvent(db, elsewhere, account)).toBe("unknown");
    expect(db.select().from(messages).all()).toEqual([]);
  });

  test("a page stops at its first gap", () => {
    const events = [newMessage(8), newMessage(7), newMessage(10), newMessage(9)];
    expect(applyEventsPage(db, { conversationId: chat, events }, account)).toEqual({ applied: 1, gap: true });
    expect(chatRow()).toMatchObject({
      cursorSeq: 8,
      lastSeq: 8,
      oldestSeq: 8,
      lastMessageAt: NOON + 8 * 60_000,
    });
  });

  test("an own message whose number stands for something else was lost, and goes again", () => {
    const [kept, lost] = [newMessage(8, uuidv7(), me), newMessage(9, uuidv7(), me)];
    const sent = [kept, lost].flatMap((one) => (one.type === "message.new" ? one.message : []));
    for (const { id, seq, content } of sent) {
      const message = { id, conversationId: chat, senderId: me, seq, kind: "text" as const, content };
      db.insert(messages)
        .values({ ...message, clientTs: NOON, status: "sent" })
        .run();
    }
    applyEventsPage(db, { conversationId: chat, events: [kept, newMessage(9)] }, account);
    expect(db.select().from(outbox).all()).toMatchObject([{ payload: { id: sent[1]!.id } }]);
    expect(account.hasQueued).toBe(true);
  });

  test("an event that can't be applied does not hold up those before it, and is not skipped", () => {
    const [early, late] = [uuidv7(), uuidv7()];
    const edited = { messageId: early, content: { type: "text", text: "edited" }, editedAt: isoAt(9) };
    applyEvent(db, event(8, { type: "message.edited", ...edited }), account);
    const impossible = event(10, { type: "conversation.renamed", name: "x" });
    db.run(
      sql`create trigger refuse before update of name on conversations begin select raise(abort, 'no'); end`,
    );
    const events = [newMessage(9, early), impossible, newMessage(11, late)];
    expect(() => applyEventsPage(db, { conversationId: chat, events }, account)).toThrow();
    expect(chatRow().cursorSeq).toBe(9);
    // What had come before its message was not lost with the first try.
    expect(db.select().from(messages).all()).toMatchObject([{ id: early, content: { text: "edited" } }]);
  });

  test("a page leaves what its events left one by one", () => {
    const [first, second] = [uuidv7(), uuidv7()];
    const reaction = { messageId: first, userId: ana, emoji: "👍" };
    const editOf = (text: string) => ({
      messageId: second,
      content: { type: "text", text },
      editedAt: isoAt(1),
    });
    const events = [
      newMessage(8, first),
      event(9, { type: "reaction.added", ...reaction }),
      event(10, { type: "reaction.removed", ...reaction }),
      event(11, { type: "reaction.added", ...reaction, userId: me }),
      newMessage(12, second),
      event(13, { type: "message.edited", ...editOf("one") }),
      event(14, { type: "message.edited", ...editOf("two") }),
      event(15, { type: "reaction.added", ...reaction, messageId: second }),
      event(16, { type: "message.pinned", messageId: second }),
      event(17, { type: "message.deleted", messageId: second, deletedAt: isoAt(17) }),
    ];
    const tables = ["messages", "reactions", "pins", "message_edits", "messages_fts", "conversations"];
    const everythingIn = (db: AppDatabase) =>
      tables.map((table) => db.all(sql.raw(`select * from ${table} order by 1`)));

    const oneByOne = databaseWithChat();
    for (const one of events) expect(applyEvent(oneByOne, one, account)).toBe("applied");
    applyEventsPage(db, { conversationId: chat, events }, account);
    expect(everythingIn(db)).toEqual(everythingIn(oneByOne));
    expect(db.select().from(reactions).all()).toMatchObject([{ messageId: first, userId: me }]);
  });
});

test("an own vote takes the service's time, by which all phones count it", () => {
  const vote = { messageId: uuidv7(), userId: me, emoji: "poll:a" };
  db.insert(reactions)
    .values({ ...vote, createdAt: 1 })
    .run();
  happens({ type: "reaction.added", ...vote });
  expect(db.select().from(reactions).all()).toEqual([{ ...vote, createdAt: NOON + 8 * 60_000 }]);
});

test("a scheduled message that was sent is no longer scheduled", () => {
  const row = { conversationId: chat, kind: "text" as const, content: {}, sendAt: 1, createdAt: 1 };
  const [sent, waiting] = [uuidv7(), uuidv7()];
  db.insert(scheduledMessages)
    .values([
      { id: sent, ...row },
      { id: waiting, ...row },
    ])
    .run();
  applyEvent(db, newMessage(8, sent, me), account);
  expect(db.select().from(scheduledMessages).all()).toMatchObject([{ id: waiting }]);
});

test("an own message whose arrival is heard of after the chat was cleared is cleared too", () => {
  const [early, late] = [uuidv7(), uuidv7()];
  const own = { conversationId: chat, senderId: me, kind: "text" as const, content: {}, clientTs: 1 };
  for (const id of [early, late]) {
    db.insert(messages)
      .values({ ...own, id, status: "pending" })
      .run();
  }
  db.update(conversations).set({ clearedSeq: 8 }).run();
  applyEvent(db, newMessage(8, early, me), account);
  applyEvent(db, newMessage(9, late, me), account);
  const stored = db.select({ id: messages.id, isHidden: messages.hiddenLocally }).from(messages).all();
  expect(stored).toEqual([
    { id: early, isHidden: true },
    { id: late, isHidden: false },
  ]);
});

describe("members", () => {
  const member = (userId: string) =>
    db.select().from(conversationMembers).where(eq(conversationMembers.userId, userId)).get();
  const share = (userId: string) => ({ userId, conversationId: chat, startedAt: 1 });

  test("a former member returns with the old role and marks", () => {
    const row = { conversationId: chat, userId: ana, joinedAt: 1, leftAt: 2, role: "admin" as const };
    db.insert(conversationMembers)
      .values({ ...row, deliveredSeq: 5 })
      .run();
    happens({ type: "member.added", userId: ana });
    expect(member(ana)).toMatchObject({ leftAt: null, role: "admin", deliveredSeq: 5 });
  });

  test("leaving ends live shares: one's own, or all when it is this account that left", () => {
    db.insert(liveShares)
      .values([share(me), share(ana), share(uuidv7())])
      .run();
    happens({ type: "member.added", userId: ana });
    happens({ type: "member.left", userId: ana });
    expect(member(ana)).toMatchObject({ role: "member", leftAt: Date.parse(isoAt(9)) });
    expect(db.select().from(liveShares).all()).toHaveLength(2);

    happens({ type: "member.left", userId: me });
    expect(db.select().from(liveShares).all()).toEqual([]);
    expect(chatRow()).toMatchObject({ left: true, arrivedAt: null });

    db.update(conversations).set({ historyComplete: true }).run();
    happens({ type: "member.added", userId: me, history: true });
    expect(chatRow()).toMatchObject({ left: false, arrivedAt: NOON, historyComplete: false });
  });
});

test("one changed permission leaves the others as they count", () => {
  happens({ type: "conversation.permission", permission: "editInfo", value: "admins" });
  happens({ type: "conversation.permission", permission: "pinMessages", value: "admins" });
  expect(chatRow().permissions).toEqual({
    addMembers: "everyone",
    editInfo: "admins",
    pinMessages: "admins",
  });
});

test("a pin keeps who made it first", () => {
  const messageId = uuidv7();
  happens({ type: "message.pinned", messageId });
  applyEvent(db, { ...event(9, { type: "message.pinned", messageId }), actorId: me }, account);
  expect(db.select().from(pins).all()).toMatchObject([{ messageId, pinnedBy: ana }]);
  expect(noticeContents()).toMatchObject([{ actorId: ana }, { actorId: me }]);
});

test("notices name what happened, also when the plan or the actor is unknown", () => {
  const plan = planView(chat);
  const expense = {
    ...{ id: uuidv7(), planId: plan.id, conversationId: chat, title: "Taxi", amountMinor: 900, paidBy: ana },
    ...{ splitMode: "equal" as const, parts: [{ userId: me, amountMinor: 900 }], category: null },
    ...{
      spentOn: "2026-01-01",
      receiptBlobId: null,
      createdBy: ana,
      createdAt: isoAt(0),
      updatedAt: isoAt(0),
    },
  };
  happens({ type: "expense.saved", created: true, expense: { ...expense, kind: "transfer" } });
  happens({ type: "plan.saved", created: true, plan });
  happens({ type: "expense.saved", created: true, expense: { ...expense, id: uuidv7(), kind: "expense" } });
  happens({ type: "expense.saved", created: false, expense: { ...expense, kind: "expense" } });
  const added = { event: "expense.added", planId: plan.id, name: "Taxi", amountMinor: 900, userId: ana };
  const by = { type: "system", actorId: ana };
  expect(noticeContents()).toEqual([
    { ...by, ...added, currency: null, transferTo: me },
    { ...by, event: "plan.created", planId: plan.id, name: "Trip" },
    { ...by, ...added, currency: "EUR" },
  ]);
  expect(db.select().from(planExpenses).all()).toHaveLength(2);

  applyEvent(db, { ...event(12, { type: "conversation.renamed", name: "New" }), actorId: null }, account);
  const notice = db
    .select()
    .from(messages)
    .where(eq(messages.id, `sys-${chat}-12`))
    .get();
  expect(notice).toMatchObject({ senderId: "", content: { actorId: null, name: "New" } });
});
