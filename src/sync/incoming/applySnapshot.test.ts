/*
 * Feeds views, events, history pages, snapshots and plan answers through the real appliers into an
 * in-memory SQLite database, then reads the tables back. The database, the clock and the account
 * are renewed before each test, while the three ids above them last for the whole run. Most tests
 * first bring a chat to some state with the local `apply`, then hand in something late, older or
 * incomplete, and check which rows stay, go or are taken over. Where a state can't be reached
 * through the appliers in a few steps, columns are set directly with SQL, so the order of the
 * calls in a test matters.
 */
import { eq, sql } from "drizzle-orm";
import { beforeEach, describe, expect, test } from "vitest";
import { createE2ee } from "../../crypto/core";
import { hasStrangersSince, untoldReaders } from "../../crypto/readers";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { conversationMembers, conversations, messages, pins, reactions, users } from "../../db/schema/chats";
import { sealedReactions } from "../../db/schema/encryption";
import { liveShares, moments, planExpenses, planItems, plans } from "../../db/schema/places";
import { outbox } from "../../db/schema/queues";
import { api } from "../../foundation/endpoints";
import { uuidv7 } from "../../model/ids";
import type { MomentView } from "../../model/moments";
import type { ConversationView } from "../../model/views";
import { onTableChange } from "../../platform/database";
import { createSyncAccount, type SyncAccount } from "../account";
import { missedHistory } from "../lost/missedHistory";
import { startAfresh } from "../lost/startAfresh";
import { applyPlansResponse } from "../plans/applyPlans";
import {
  conversationView,
  isoAt,
  memberView,
  messageView,
  NOON,
  planView,
  snapshotFor,
} from "../testing/records";
import { applyAnsweredView, applyConversationView } from "./applyConversations";
import { applyEvent } from "./applyEvent";
import { applyHistoryPage } from "./applyMessages";
import { applyMoment, applyMoments } from "./applyMoments";
import { applySnapshot } from "./applySnapshot";
import { applyBlocks } from "./applyUsers";
import { dropOutdatedReactions } from "./outdatedReactions";

const [me, ana, chat] = [uuidv7(), uuidv7(), uuidv7()];
/**
 * Milliseconds. Tests move it forward by hand, so time stands still between two calls unless a
 * test says otherwise.
 */
let now: number;
let db: AppDatabase;
let account: SyncAccount;

beforeEach(() => {
  now = NOON;
  db = openDatabase(":memory:").db;
  // The account gets a function and not the number, so a later change of `now` in a test reaches
  // the account that is already made.
  account = createSyncAccount(me, createE2ee({ session: () => null, keys: api.keys }), () => now);
});

/**
 * The changes are spread last: a test that passes `members` replaces the default pair of me and
 * ana as a whole and doesn't add to it.
 */
const view = (changes: Partial<ConversationView> = {}) =>
  conversationView({ id: chat, members: [memberView(me), memberView(ana)], ...changes });
const apply = (changes: Partial<ConversationView> = {}) => applyConversationView(db, view(changes), account);
/**
 * The `!` only quiets the type checker. Without a row the result is undefined, and the matcher
 * that follows fails.
 */
const chatRow = (id = chat) => db.select().from(conversations).where(eq(conversations.id, id)).get()!;

describe("a view of a chat", () => {
  // With 0 events there is no history to load, so it is complete at once. With 40 the cursor
  // starts at 40, and what lies before is left to history pages. `oldestSeq` stays null even where
  // a last message with number 38 came along, because that one message isn't a loaded page.
  test.each([
    [0, null, { cursorSeq: 0, oldestSeq: null, historyComplete: true }],
    [40, null, { cursorSeq: 40, oldestSeq: null, historyComplete: false }],
    [40, 38, { cursorSeq: 40, oldestSeq: null, historyComplete: false }],
  ])("a new one with %i events starts behind them (last message: %s)", (lastSeq, seq, expected) => {
    apply({ lastSeq, lastMessage: seq ? messageView({ conversationId: chat, seq }) : null });
    expect(chatRow()).toMatchObject({ lastSeq, arrivedAt: NOON, ...expected });
  });

  test("what it leaves out stays, what it says to be null goes", () => {
    const permissions = { addMembers: "admins", editInfo: "everyone", pinMessages: "everyone" } as const;
    const settings = {
      permissions,
      postMessages: "admins",
      notifyLevel: "mentions",
      communityId: ana,
    } as const;
    apply({ ...settings, welcome: "Hi", e2eeSince: isoAt(0), expireSeconds: 3600, channel: true });
    // A view with no changes of its own: the settings from before must outlive it, while the timer
    // and the channel flag must not.
    apply();
    expect(chatRow()).toMatchObject({ ...settings, welcome: "Hi", e2eeSince: NOON });
    expect(chatRow()).toMatchObject({ expireSeconds: null, channel: false });
    // An explicit null is different from a missing field: it deletes the value. The permissions,
    // which aren't mentioned, stay.
    apply({ welcome: null, communityId: null });
    expect(chatRow()).toMatchObject({ welcome: null, communityId: null, permissions });
  });

  test("marks and counters never go back, except when a member stops sharing receipts", () => {
    const marks = (readSeq: number | null, deliveredSeq: number) => ({
      lastSeq: deliveredSeq,
      members: [memberView(me, { readSeq, deliveredSeq }), memberView(ana, { readSeq, deliveredSeq })],
    });
    const members = () => db.select().from(conversationMembers).all();
    apply(marks(8, 9));
    // Everything here is lower than before: 3 against 8 read, 4 against 9 delivered. Each mark
    // keeps the higher number, so the late view changes nothing.
    apply(marks(3, 4));
    expect(chatRow()).toMatchObject({ lastSeq: 9, cursorSeq: 9, myReadSeq: 8 });
    expect(members()).toMatchObject(Array(2).fill({ readSeq: 8, deliveredSeq: 9 }));
    // For `readSeq`, null isn't a low number but "not shared", so it replaces the 8. The delivered
    // mark stays at 9. This list also lacks me, and the expected array has a single entry: a
    // member row that the view doesn't name is removed.
    apply({ members: [memberView(ana, { readSeq: null })] });
    expect(members()).toMatchObject([{ userId: ana, readSeq: null, deliveredSeq: 9 }]);
  });

  test("who left and came back has arrived anew", () => {
    apply();
    // The clock has to move, or the two arrivals would carry the same time and the last check
    // would prove nothing. Leaving alone keeps the old `arrivedAt`; only the return sets it to
    // NOON + 5. A snapshot compares this time with that of its hello to decide whether a missing
    // chat was left.
    now += 5;
    apply({ members: [memberView(me, { leftAt: isoAt(1) })] });
    expect(chatRow()).toMatchObject({ left: true, arrivedAt: NOON });
    apply();
    expect(chatRow()).toMatchObject({ left: false, arrivedAt: NOON + 5 });
  });

  test("a direct chat keeps its kind and its people, whatever the service says", () => {
    const eve = uuidv7();
    const people = () => {
      const rows = db.select().from(conversationMembers).all();
      return rows.filter(({ leftAt }) => leftAt === null).map(({ userId }) => userId);
    };
    apply({ kind: "direct" });
    // In turn: ana swapped for a stranger, a stranger added, ana missing, and nobody at all. Each
    // view also claims that the chat is a group. Since all four run on the same chat, damage by
    // one would show in the next round too.
    for (const members of [[me, eve], [me, ana, eve], [me], []]) {
      apply({ kind: "group", members: members.map((userId) => memberView(userId)) });
      expect(people()).toEqual([me, ana]);
    }
    const joining = { type: "member.added" as const, userId: eve, actorId: ana, createdAt: isoAt(1) };
    // The number is the one right behind the cursor, so that the event is next in line and the
    // people stay the same because the chat is direct, not because the event came out of order.
    applyEvent(db, { ...joining, conversationId: chat, seq: chatRow().cursorSeq + 1 }, account);
    expect(people()).toEqual([me, ana]);
    expect(chatRow()).toMatchObject({ kind: "direct", left: false, noteToSelf: false });

    const notes = uuidv7();
    // The first view, with me alone, makes the chat a note to self. The second adds eve to the
    // same chat, which must not turn it into a talk with her.
    for (const members of [[me], [me, eve]]) {
      apply({ id: notes, kind: "direct", members: members.map((userId) => memberView(userId)) });
      expect(chatRow(notes)).toMatchObject({ noteToSelf: true });
    }
  });

  test("its pins are all there are", () => {
    const pin = (messageId: string) => ({ messageId, pinnedBy: ana, pinnedAt: isoAt(0) });
    const [first, second, third] = [uuidv7(), uuidv7(), uuidv7()];
    apply({ pins: [pin(first), pin(second)] });
    // The lists overlap in `second`, so one step covers all three cases: `first` is dropped,
    // `second` is kept without a duplicate, and `third` is added.
    apply({ pins: [pin(second), pin(third)] });
    expect(
      db
        .select()
        .from(pins)
        .all()
        .map(({ messageId }) => messageId),
    ).toEqual([second, third]);
  });

  test("a clear wipes once and only forward", () => {
    const page = [1, 2, 3].map((seq) => messageView({ conversationId: chat, seq }));
    apply({ lastSeq: 3 });
    applyHistoryPage(db, chat, { messages: page, reactions: [], hasMore: true }, account);
    // Hides the messages 1 and 2 and leaves 3. The clear up to 1 that follows is lower than 2 and
    // must have no effect.
    apply({ clearedSeq: 2 });
    apply({ clearedSeq: 1 });
    expect(
      db
        .select()
        .from(messages)
        .all()
        .map(({ hiddenLocally }) => hiddenLocally),
    ).toEqual([true, true, false]);
    // The history counts as complete although the page said that there is more.
    expect(chatRow()).toMatchObject({ clearedSeq: 2, historyComplete: true });
    // Both hidden ids are noted on the account exactly once; the second, lower clear must not add
    // the id of message 1 again.
    expect(account.cleared.ids).toEqual(page.slice(0, 2).map(({ id }) => id));
  });
});

test("an answer that is slower than the socket brings only the person's own settings", () => {
  apply({ lastSeq: 4, name: "Old" });
  const event = { conversationId: chat, seq: 5, actorId: ana, createdAt: isoAt(1) };
  applyEvent(db, { ...event, type: "conversation.renamed", name: "New" }, account);
  // Built at event 4, while the socket has already brought event 5. Its old name and its shorter
  // member list must therefore be passed over, but `pinnedAt` belongs to the person alone and is
  // taken.
  const late = view({ lastSeq: 4, name: "Old", members: [memberView(me)], pinnedAt: isoAt(2) });
  applyAnsweredView(db, late, account);
  expect(chatRow()).toMatchObject({ name: "New", pinnedAt: Date.parse(isoAt(2)) });
  expect(db.select().from(conversationMembers).all()).toHaveLength(2);
  // With `lastSeq` 5 the same answer is level with the chat and no longer late, so all of it
  // counts, even the name "Old".
  applyAnsweredView(db, { ...late, lastSeq: 5 }, account);
  expect(chatRow().name).toBe("Old");
});

describe("a service that went back", () => {
  // A chat at event 30, cleared up to 25, with one visible message (28), a reaction to it, and the
  // notice of a rename at 31. That makes two rows in `messages`, which later tests count on.
  const filled = () => {
    const members = [
      memberView(me, { readSeq: 30, deliveredSeq: 30 }),
      memberView(ana, { readSeq: null, deliveredSeq: 30 }),
    ];
    apply({ lastSeq: 30, clearedSeq: 25, members });
    const message = messageView({ conversationId: chat, seq: 28 });
    const reaction = { messageId: message.id, userId: ana, emoji: "👍", createdAt: isoAt(0) };
    applyHistoryPage(db, chat, { messages: [message], reactions: [reaction], hasMore: true }, account);
    const renamed = { type: "conversation.renamed" as const, name: "Old", actorId: ana, createdAt: isoAt(0) };
    applyEvent(db, { ...renamed, conversationId: chat, seq: 31 }, account);
    return message;
  };

  test("new messages are shown and unread, and get their notices", () => {
    const old = filled();
    const members = [
      memberView(me, { readSeq: 8, deliveredSeq: 9 }),
      memberView(ana, { readSeq: null, deliveredSeq: 10 }),
    ];
    // Passing a view means that the service's state is older than the phone's. This is the way by
    // which marks may fall: 30 to 10, the clear 25 to 5, my read mark 30 to 8. Had the clear
    // stayed at 25, the new message 11 below would be hidden; had the read mark stayed at 30, it
    // would count as read.
    startAfresh(db, chat, view({ lastSeq: 10, clearedSeq: 5, members }), account);
    expect(chatRow()).toMatchObject({
      ...{ lastSeq: 10, cursorSeq: 10, clearedSeq: 5, myReadSeq: 8, oldestSeq: null, historyComplete: false },
    });
    expect(db.select().from(conversationMembers).all()).toMatchObject([
      { deliveredSeq: 9, readSeq: 8 },
      { deliveredSeq: 10, readSeq: null },
    ]);
    // The reaction goes while its message stays, as the list of messages further down shows.
    expect(db.select().from(reactions).all()).toEqual([]);

    const event = { conversationId: chat, actorId: ana, createdAt: isoAt(1) };
    const message = messageView({ conversationId: chat, seq: 11 });
    applyEvent(db, { ...event, seq: 11, type: "message.new", message }, account);
    // Skips the events 12 to 30, so that 31 is next. That number was used before the service went
    // back, and the id of a notice is made of chat and number: the new rename must win over the
    // old notice with the same id.
    db.run(sql`update conversations set cursor_seq = 30`);
    applyEvent(db, { ...event, seq: 31, type: "conversation.renamed", name: "New" }, account);
    const shown = db.select().from(messages).all();
    expect(shown.map(({ id }) => id)).toEqual([old.id, message.id, `sys-${chat}-31`]);
    expect(shown[2]!.content.name).toBe("New");
  });

  test.each([
    ["", null],
    [", also where it was to disappear later", isoAt(500)],
  ])("the history is looked through back to what was deleted here since that state%s", (_, expiresAt) => {
    apply({ lastSeq: 400 });
    const [deleted, last] = [3, 400].map((seq) =>
      messageView({ conversationId: chat, seq, senderId: me, createdAt: isoAt(seq), expiresAt }),
    );
    // Both messages have to be here first, so that the deletion that follows removes a known
    // message and its number, 3, can be remembered.
    applyHistoryPage(db, chat, { messages: [deleted!, last!], reactions: [], hasMore: true }, account);
    const event = {
      conversationId: chat,
      seq: 401,
      actorId: me,
      createdAt: isoAt(401),
      deletedAt: isoAt(401),
    };
    applyEvent(db, { ...event, type: "message.deleted", messageId: deleted!.id }, account);
    // The service is back at 400 and so knows nothing of the deletion at 401: message 3 exists
    // there again. The history has to be searched down to 2, one below the deleted number, so that
    // 3 itself is still included.
    startAfresh(db, chat, view({ lastSeq: 400 }), account);
    expect(missedHistory(db)).toEqual([{ conversationId: chat, downToSeq: 2 }]);
  });

  test.each([
    ["what was to disappear doesn't go again to stay, when the chat's timer is lost too", 3600, null],
    ["what was to stay doesn't go again to disappear, when the chat's old timer is back", null, 3600],
  ] as const)("%s", (_, expireSeconds, restored) => {
    apply({ lastSeq: 5, expireSeconds });
    const own = { conversationId: chat, senderId: me, seq: 6, createdAt: isoAt(6) };
    // `isoAt` counts minutes here: 66 is 6 plus the 60 minutes that a timer of 3600 seconds gives.
    const message = messageView({ ...own, expiresAt: expireSeconds ? isoAt(66) : null });
    const event = { conversationId: chat, seq: 6, actorId: me, createdAt: isoAt(6) };
    applyEvent(db, { ...event, type: "message.new", message }, account);
    // The timer has to change before the fresh start, which finds a message 6 that the service at
    // 5 no longer has, and a chat whose timer doesn't fit it. Sending it again would alter how
    // long it lives, so it ends as failed, without a number, and nothing is queued.
    apply({ lastSeq: 5, expireSeconds: restored });
    startAfresh(db, chat, view({ lastSeq: 5 }), account);
    expect(db.select().from(messages).all()).toMatchObject([{ status: "failed", seq: null }]);
    expect(db.select().from(outbox).all()).toEqual([]);
  });

  test("a resync keeps the marks and goes on from the newest event", () => {
    filled();
    // As if the phone had heard of event 50 without receiving the ones behind 31.
    db.run(sql`update conversations set last_seq = 50`);
    // Without a view the service isn't behind, only the phone is: the cursor jumps to 50 and the
    // marks stay. `oldestSeq` becomes null, so history is loaded anew, but the stored messages
    // aren't deleted.
    startAfresh(db, chat, undefined, account);
    expect(chatRow()).toMatchObject({ cursorSeq: 50, clearedSeq: 25, myReadSeq: 30, oldestSeq: null });
    expect(db.select().from(messages).all()).toHaveLength(2);
  });

  test("a resync tells in the chat who joined meanwhile, once, and what waited isn't for them", () => {
    apply({ lastSeq: 5 });
    const newcomers = [uuidv7(), uuidv7()];
    now += 1000;
    apply({ lastSeq: 9, members: [me, ana, ...newcomers].map((userId) => memberView(userId)) });
    // Compares sorted ids with the order in which they were made, which works because a `uuidv7`
    // made later sorts later.
    expect(untoldReaders(db, chat, me).sort()).toEqual(newcomers);
    // The second run must find nobody left to tell; otherwise there would be four notices instead
    // of two.
    for (let times = 0; times < 2; times++) startAfresh(db, chat, undefined, account);
    expect(untoldReaders(db, chat, me)).toEqual([]);
    // The newcomers joined exactly at `now`. That is after `now - 1` but not after `now` itself:
    // the given time is excluded.
    expect([now - 1, now].map((time) => hasStrangersSince(db, chat, me, time))).toEqual([true, false]);
    const notices = db.select().from(messages).all();
    expect(notices.map(({ content }) => content.userId).sort()).toEqual(newcomers);
    expect(notices).toMatchObject([{ seq: 9, content: { event: "member.added" } }, { seq: 9 }]);
  });

  test("that somebody joined stays told when the service goes back, however often", () => {
    apply({ lastSeq: 9 });
    const eve = uuidv7();
    const event = { conversationId: chat, actorId: ana, createdAt: isoAt(0), type: "member.added" as const };
    for (let times = 0; times < 3; times++) {
      applyEvent(db, { ...event, seq: 10, userId: eve }, account);
      // Goes back to 9, then 8, then 7, each time before the joining at 10. The update that
      // follows puts the cursor at 9 again, so that the same event 10 is next in every round. One
      // notice must be left in the end, not three.
      startAfresh(db, chat, view({ lastSeq: 9 - times }), account);
      db.update(conversations).set({ cursorSeq: 9, lastSeq: 9 }).run();
    }
    const notices = db.select().from(messages).all();
    expect(notices).toMatchObject([{ seq: 10, content: { event: "member.added", userId: eve } }]);
  });

  test("an older state tells who is in the chat again after leaving", () => {
    const eve = uuidv7();
    apply({ lastSeq: 5, members: [me, ana, eve].map((userId) => memberView(userId)) });
    const event = { conversationId: chat, seq: 6, actorId: ana, createdAt: isoAt(0), userId: eve };
    applyEvent(db, { ...event, type: "member.left" }, account);
    now += 1000;
    // From before eve left at 6, so she is in the chat again without any event that says so. The
    // notice of her leaving must go, and one of her joining must take its place, with the time of
    // this moment and not of her first joining.
    const older = view({ lastSeq: 5, members: [me, ana, eve].map((userId) => memberView(userId)) });
    applySnapshot(db, snapshotFor(me, { conversations: [older] }), account);
    startAfresh(db, chat, older, account);
    const notices = db.select().from(messages).all();
    expect(notices).toMatchObject([{ content: { event: "member.added", userId: eve } }]);
    expect(hasStrangersSince(db, chat, me, now - 1)).toBe(true);
  });
});

test("where a snapshot ends, the next events begin again, also behind numbers that this phone only heard of", () => {
  apply({ lastSeq: 30 });
  // The phone has applied events up to 10 but heard of 30. The snapshot ends at 20, so `last_seq`
  // falls to max(10, 20) = 20 and 11 to 20 are still to be fetched. The cursor isn't touched.
  db.run(sql`update conversations set cursor_seq = 10`);
  applySnapshot(db, snapshotFor(me, { conversations: [view({ lastSeq: 20 })] }), account);
  expect(chatRow()).toMatchObject({ lastSeq: 20, cursorSeq: 10 });
});

test("a page of history takes the reactions with it that the service no longer has, sealed ones too", () => {
  const sealed = { e2ee: 1 as const, dv: "", sk: "", it: 0, n: "", c: "", sg: "" };
  for (const emoji of ["👍", "😂", "❤️"]) {
    const reaction = { messageId: "message", userId: me, emoji, createdAt: 1 };
    db.insert(reactions).values(reaction).run();
    // The first two emojis get a plain and a sealed row, the heart only a plain one.
    if (emoji === "❤️") continue;
    const row = { ...reaction, id: emoji, conversationId: chat, sealed };
    db.insert(sealedReactions).values(row).run();
  }
  const messages = [{ ...messageView({ conversationId: chat }), id: "message" }];
  // The page has no plain reactions at all and names one sealed one by its id. That has to be
  // enough to keep the plain 👍 as well. 😂 goes from both tables, and the heart goes because
  // neither list has it.
  const page = { messages, reactions: [], sealedReactions: [{ id: "👍" }], hasMore: true };
  dropOutdatedReactions(db, chat, page, null);
  for (const table of [reactions, sealedReactions]) {
    expect(db.select({ emoji: table.emoji }).from(table).all()).toEqual([{ emoji: "👍" }]);
  }
});

describe("plans", () => {
  // Writes straight to the queue, so that a change waits for delivery without anything trying to
  // send it.
  const queue = (op: (typeof outbox.$inferInsert)["op"], payload: Record<string, unknown>) =>
    db.insert(outbox).values({ id: uuidv7(), conversationId: chat, op, payload, createdAt: 1 }).run();
  // Makes a new id on every call, so two entries for the same plan are never the same row.
  const entry = (planId: string) => ({
    ...{
      id: uuidv7(),
      planId,
      conversationId: chat,
      createdBy: null,
      createdAt: isoAt(0),
      updatedAt: isoAt(0),
    },
  });
  const item = (planId: string) => ({
    ...entry(planId),
    text: "Tent",
    assigneeId: null,
    doneBy: null,
    doneAt: null,
    position: 1,
  });
  const expense = (planId: string) => ({
    ...{ ...entry(planId), kind: "expense" as const, title: "Taxi", amountMinor: 5, paidBy: me, parts: [] },
    ...{ splitMode: "equal" as const, category: null, spentOn: "2026-01-01", receiptBlobId: null },
  });
  // Sorted by title, so that the comparisons don't depend on the order of insertion.
  const titles = () =>
    db
      .select()
      .from(plans)
      .orderBy(plans.title)
      .all()
      .map(({ title }) => title);

  test("an answer is all there is, and a plan goes with its entries", () => {
    const [kept, gone] = [planView(chat, { title: "Kept" }), planView(chat, { title: "Gone" })];
    const all = { expenses: [expense(kept.id), expense(gone.id)], items: [item(kept.id), item(gone.id)] };
    applyPlansResponse(db, chat, { plans: [kept, gone], ...all }, me);
    apply({ plans: [kept] }); // by a service that may have gone back: no event has said that one was deleted
    expect(titles()).toEqual(["Gone", "Kept"]);
    // Unlike the view, this answer is the full list, so "Gone" goes with its entries. The entries
    // for "Kept" have new ids, so the old ones must be removed too for a single row to remain.
    applyPlansResponse(db, chat, { plans: [kept], expenses: [expense(kept.id)], items: [item(kept.id)] }, me);
    expect(titles()).toEqual(["Kept"]);
    expect(db.select().from(planExpenses).all()).toMatchObject([{ planId: kept.id }]);
    expect(db.select().from(planItems).all()).toMatchObject([{ planId: kept.id }]);
    // The plan is still listed but its entries aren't: they are compared on their own and don't
    // stay just because their plan does.
    applyPlansResponse(db, chat, { plans: [kept], expenses: [], items: [] }, me);
    expect(db.select().from(planExpenses).all()).toEqual([]);
    expect(db.select().from(planItems).all()).toEqual([]);
  });

  test("changes that wait for delivery survive the service's lists", () => {
    const [made, renamed, removed] = ["Made here", "Renamed here", "Removed here"].map((title) =>
      planView(chat, { title }),
    );
    const spent = expense(made!.id);
    applyPlansResponse(db, chat, { plans: [made!, renamed!], expenses: [spent], items: [] }, me);
    // One case each: a plan that the service doesn't list yet, a plan that it lists under an old
    // name, an expense that it lacks, and a plan that it still lists although it was deleted here.
    queue("plan.save", { ...made });
    queue("plan.save", { ...renamed });
    queue("expense.save", { ...spent });
    queue("plan.delete", { planId: removed!.id });

    const listed = [{ ...renamed!, title: "Old name" }, removed!];
    // Lists come in by two ways, inside a view and as an answer of their own. Both must leave
    // waiting changes alone.
    apply({ plans: listed });
    applyPlansResponse(db, chat, { plans: listed, expenses: [], items: [] }, me);
    expect(titles()).toEqual(["Made here", "Renamed here"]);
    expect(db.select().from(planExpenses).all()).toHaveLength(1);
  });
});

describe("a snapshot", () => {
  const moment = (changes: Partial<MomentView> = {}): MomentView => ({
    ...{
      id: uuidv7(),
      userId: ana,
      kind: "text",
      blobId: null,
      thumbBlobId: null,
      width: null,
      height: null,
    },
    ...{
      caption: null,
      text: "Hi",
      background: "ocean",
      audience: "everyone",
      viewed: false,
      viewCount: null,
    },
    ...{ createdAt: isoAt(0), expiresAt: isoAt(1440), myReaction: null, reactionCount: null },
    ...changes,
  });

  test("marks the chats left that it lacks, but for those that came after its hello", () => {
    const [listed, gone, fresh] = [uuidv7(), uuidv7(), uuidv7()];
    const members = [memberView(me)];
    for (const id of [listed, gone]) applyConversationView(db, conversationView({ id, members }), account);
    now += 10;
    applyConversationView(db, conversationView({ id: fresh, members }), account);
    const snapshot = snapshotFor(me, { conversations: [conversationView({ id: listed, members })] });
    // The first two chats arrived at NOON, before the hello at NOON + 10, so the missing one
    // counts as left. `fresh` arrived at exactly NOON + 10, which isn't earlier than the hello, so
    // it stays. Without a hello time the limit is the largest safe integer, and `fresh` is marked
    // as left too.
    applySnapshot(db, snapshot, account, now);
    expect([listed, gone, fresh].map((id) => chatRow(id).left)).toEqual([false, true, false]);
    applySnapshot(db, snapshot, account);
    expect(chatRow(fresh).left).toBe(true);
  });

  test("replaces moments and live shares, but not those started here after it was made", () => {
    const share = (userId: string, minute: number) => ({
      ...{ userId, conversationId: uuidv7(), startedAt: isoAt(minute), expiresAt: null, deviceId: null },
    });
    const older = { moments: [moment(), moment({ userId: me })], liveShares: [share(ana, 0), share(me, 0)] };
    applySnapshot(db, snapshotFor(me, older), account);
    const started = { moments: [moment({ userId: me, createdAt: isoAt(5) })], liveShares: [share(me, 5)] };
    applySnapshot(db, snapshotFor(me, started), account);
    // Built at minute 4 and without moments or shares. What is mine from minute 5 stays, since 5
    // >= 4 means that the snapshot can't know of it yet. Rows of others get no such exception, nor
    // do mine from minute 0.
    applySnapshot(db, snapshotFor(me, { serverTime: isoAt(4) }), account);
    expect(db.select().from(moments).all()).toMatchObject([{ id: started.moments[0]!.id }]);
    expect(db.select().from(liveShares).all()).toMatchObject([{ startedAt: Date.parse(isoAt(5)) }]);
  });

  test("a moment seen here stays seen; a list without it takes it away with its seal", () => {
    const seen = moment({ viewed: true, viewCount: 2 });
    applyMoment(db, seen);
    db.run(sql`insert into moment_seals (moment_id, user_id, item) values (${seen.id}, ${ana}, '{}')`);
    // `viewed` is merged as max(1, 0) = 1, while `viewCount` simply takes the newer 3.
    applyMoment(db, { ...seen, viewed: false, viewCount: 3 });
    expect(db.select().from(moments).all()).toMatchObject([{ viewed: true, viewCount: 3 }]);
    // An empty list is a valid answer and deletes every moment, as no `keeps` is given. The delete
    // names only the `moments` table, so the seal has to go along within the database.
    applyMoments(db, []);
    expect(db.all(sql`select * from moment_seals`)).toEqual([]);
  });

  test("the same again writes nothing, so that no screen reads anew", () => {
    const person = { ...snapshotFor(ana).me, username: "ana" };
    const snapshot = snapshotFor(me, {
      users: [person],
      blockedUserIds: [ana],
      conversations: [
        view({
          lastSeq: 3,
          lastMessageAt: isoAt(0),
          lastMessage: messageView({ conversationId: chat, seq: 3 }),
          plans: [planView(chat)],
        }),
      ],
      moments: [moment()],
    });
    applySnapshot(db, snapshot, account);
    const changed = new Set<string>();
    // Listens only after the first snapshot, whose writes are expected. The clock then moves on,
    // so that a row stamped anew with the current time would show up as a change.
    onTableChange((table) => changed.add(table));
    now += 1000;
    applySnapshot(db, snapshot, account);
    expect([...changed]).toEqual([]);
    expect(db.select().from(users).all()).toMatchObject([
      { username: "ana", blocked: true },
      { blocked: false },
    ]);
    // The blocked ids are a full list as well: an empty one unblocks ana.
    applyBlocks(db, []);
    expect(db.select().from(users).where(eq(users.blocked, true)).all()).toEqual([]);
  });
});
