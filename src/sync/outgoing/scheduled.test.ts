/*
 * Drives ScheduledTexts against an in-memory database, a clock moved by hand and a stub of the
 * service. The stub's functions read the shared variables when they are called, so a test can
 * change the seal, the account or the answer in the middle of a request, after everything has been
 * built. Tests then compare two ends: `asked`, which is what went out, and the rows stored on the
 * phone. The last group starts from texts that were scheduled an hour ahead and checks when they
 * are sealed again.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { markNoticed } from "../../crypto/identity";
import { pinIdentity } from "../../crypto/identityPins";
import { noteJoining, noteMissedJoining } from "../../crypto/readers";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { conversations, messages } from "../../db/schema/chats";
import { scheduledMessages } from "../../db/schema/queues";
import { addChat, addMember, addMessage } from "../../db/testing/rows";
import { ApiError } from "../../foundation/api";
import type { OpaqueContent } from "../../model/content";
import type { ScheduledMessageView } from "../../model/scheduled";
import { noteLostScheduled } from "../lost/lostScheduled";
import { noteMissed } from "../lost/missedHistory";
import { TestClock } from "../testing/TestClock";
import { type ScheduledServices, ScheduledTexts } from "./scheduled";

const CHAT = "chat";
const ANN = { userId: "ann", name: "Ann" };
const SEND_AT = "2026-02-01T10:00:00.000Z";

let db: AppDatabase;
let clock: TestClock;
/**
 * False makes sealContent give null, and scheduleText then sends the content in the clear.
 */
let isSealed: boolean;
/**
 * ScheduledTexts compares this before and after a request. A change in between stands for signing
 * out while the answer is on its way.
 */
let account: string | null;
let isSynced: boolean;
/** The network answers everything with a page of its own. */
let hasLoginPage: boolean;
/** What the service was asked, with the contents as sent. */
let asked: unknown[];
/**
 * Runs once a request is noted and before it is answered: it can throw to refuse, or change the
 * state in mid-request. For a cancellation it runs too, though that isn't noted in `asked`.
 */
let beforeAnswer: (id: string) => void;
let whileSealing: () => void;
/**
 * Not set again before each test, so a test that refreshes the list has to set it first.
 */
let listed: Promise<ScheduledMessageView[]>;
let scheduled: ScheduledTexts;

beforeEach(() => {
  db = openDatabase(":memory:").db;
  clock = new TestClock();
  isSealed = true;
  account = "me";
  isSynced = true;
  hasLoginPage = false;
  asked = [];
  beforeAnswer = () => {};
  whileSealing = () => {};
  const e2ee = {
    // The wrapper keeps the words readable, so a test sees both that something was sealed and
    // what.
    sealContent: async (_: string, __: string, ___: string, content: OpaqueContent) => {
      whileSealing();
      return isSealed ? { sealed: content } : null;
    },
    openOwn: (_: AppDatabase, { content }: { content: OpaqueContent }) =>
      "sealed" in content ? (content.sealed as OpaqueContent) : content,
  };
  // Noted before the answer, so requests that fail count as well.
  const answer = async (id: string, content: unknown, mentions?: string[], sendAt = SEND_AT) => {
    asked.push({ id, content, mentions });
    await null;
    beforeAnswer(id);
    return hasLoginPage ? undefined : { ...viewOf(id, content as OpaqueContent), sendAt };
  };
  const api = {
    conversations: {
      schedule: async (_: string, body: { id: string; content: OpaqueContent; mentions?: string[] }) =>
        answer(body.id, body.content, body.mentions),
    },
    scheduled: {
      // Takes the promise that `listed` holds at the call. Setting another one later changes the
      // next list, not one already under way.
      list: async () => ({ scheduled: await listed }),
      reseal: async (id: string, content: unknown, mentions?: string[]) => answer(id, content, mentions),
      sendNow: async () => ({ result: "sent" }),
      cancel: async (id: string) => beforeAnswer(id),
      // Answers with empty content, so words that are stored after a new time was set must come
      // from what the phone kept itself.
      reschedule: async (id: string, sendAt: string) => answer(id, {}, undefined, sendAt),
    },
  };
  // The other requests are not made here.
  const services = {
    db,
    clock,
    e2ee,
    api,
    // Stays the same after signing out; what tells the difference is `account`.
    meId: () => "me",
    signedInAs: () => account,
    isSynced: () => isSynced,
  } as unknown as ScheduledServices;
  scheduled = new ScheduledTexts(services);
});

function viewOf(id: string, content: OpaqueContent): ScheduledMessageView {
  const times = { sendAt: SEND_AT, createdAt: SEND_AT, failedAt: null, failure: null };
  return { id, conversationId: CHAT, kind: "text", content, replyToId: null, ...times };
}

function stored() {
  return db.select().from(scheduledMessages).all();
}

/**
 * Ann is mentioned twice on purpose: the stored content keeps both mentions, while the service is
 * told "ann" once.
 */
const TEXT = { conversationId: CHAT, text: "@Ann, @Ann!", mentions: [ANN, ANN], replyToId: null };
const CONTENT = { type: "text", text: TEXT.text, mentions: TEXT.mentions };

test.each([
  [true, { content: { sealed: CONTENT }, mentions: ["ann"] }],
  [false, { content: CONTENT, mentions: undefined }],
])(
  "the service gets a sealed text and whom it mentions; the phone keeps it plain (sealed: %s)",
  async (seals, sent) => {
    isSealed = seals;
    await scheduled.scheduleText({ ...TEXT, sendAt: new Date(SEND_AT) });
    expect(asked).toEqual([{ id: expect.any(String), ...sent }]);
    expect(stored()).toMatchObject([{ content: CONTENT, sendAt: Date.parse(SEND_AT) }]);
  },
);

test("a text isn't taken for scheduled where a login page answers", async () => {
  hasLoginPage = true;
  await expect(scheduled.scheduleText({ ...TEXT, sendAt: new Date(SEND_AT) })).rejects.toThrow(
    "did not answer",
  );
});

// The first try rejects. The second resolves, but the account has changed by then, so `storing`
// skips the write.
test("a request that fails, or is answered after signing out, stores nothing", async () => {
  const schedule = () => scheduled.scheduleText({ ...TEXT, sendAt: new Date(SEND_AT) });
  beforeAnswer = () => {
    throw new ApiError(0, "network", "Could not reach the server");
  };
  await expect(schedule()).rejects.toThrow("Could not reach the server");
  beforeAnswer = () => {
    account = null;
  };
  await schedule();
  expect(stored()).toEqual([]);
});

test("a text that is asked for again after a lost answer goes out once, as it was wanted last", async () => {
  const schedule = (text: string, sendAt: string) =>
    scheduled.scheduleText({ ...TEXT, id: "one", text, mentions: [], sendAt: new Date(sendAt) });
  beforeAnswer = () => {
    throw new ApiError(0, "network", "Could not reach the server");
  };
  await expect(schedule("at ten", SEND_AT)).rejects.toThrow("Could not reach the server");

  const isTaken = new ApiError(409, "conflict", "Not allowed");
  // In the order of the requests: scheduling meets the conflict, then sealing anew and setting the
  // new time both succeed.
  const answers = [isTaken, null, null];
  beforeAnswer = () => {
    const answer = answers.shift();
    if (answer) throw answer;
  };
  await schedule("at eleven", "2026-02-01T11:00:00.000Z");
  expect(stored()).toMatchObject([
    { id: "one", content: { text: "at eleven" }, sendAt: Date.parse("2026-02-01T11:00:00.000Z") },
  ]);

  // Another conflict, say too many scheduled texts, is still told.
  answers.push(isTaken, new ApiError(404, "not_found", "Not there"));
  // Scheduling meets the conflict and sealing anew finds nothing there, so the first error has to
  // come back, the very same object.
  await expect(schedule("at twelve", SEND_AT)).rejects.toBe(isTaken);
});

test("a list that was asked for before a text was scheduled doesn't take it away", async () => {
  const early = Promise.withResolvers<ScheduledMessageView[]>();
  listed = early.promise;
  const refreshed = scheduled.refreshScheduled();
  await scheduled.scheduleText({ ...TEXT, sendAt: new Date(SEND_AT) });
  const [{ id }] = stored();
  // Must be set before the early list resolves. Scheduling has raised the count of changes, so the
  // empty list is dropped and the loop asks again at once.
  listed = Promise.resolve([viewOf(id, { sealed: CONTENT })]);
  early.resolve([]);
  await refreshed;
  expect(stored()).toMatchObject([{ id, content: CONTENT }]);
});

test("a text that a restored service has lost stands in its chat as not sent", async () => {
  addChat(db, CHAT, { kind: "group" });
  for (const id of ["kept", "lost"]) await scheduled.scheduleText({ ...TEXT, id, sendAt: new Date(SEND_AT) });
  scheduled.applyScheduled(db, viewOf("from another phone", CONTENT));
  listed = Promise.resolve([viewOf("kept", { sealed: CONTENT })]);
  // A chat is looked at before the connection has told that the service went back.
  isSynced = false;
  // While not synced, the list may add but not remove. It stays due, so the look below fetches it
  // again.
  await scheduled.refreshScheduled();
  noteLostScheduled(db);
  isSynced = true;
  asked = [];
  await scheduled.resealScheduled();
  const unsent = { id: "lost", senderId: "me", content: CONTENT, status: "failed", seq: null };
  const found = () => [asked, stored().map(({ id }) => id), db.select().from(messages).all()];
  expect(found()).toMatchObject([[], ["kept"], [unsent]]);
  // The loss was settled by the look before. A text that is gone from the list now just
  // disappears, and no second message appears.
  listed = Promise.resolve([]); // sent, or cancelled elsewhere
  await scheduled.refreshScheduled();
  expect(found()).toMatchObject([[], [], [unsent]]);
});

// With history still to come, a text that the list lacks may have been sent, so nothing is decided
// until the message is here. Then its row, under the same id, stays as it is.
test("a text that was sent while the phone was off never stands as not sent, though its message is still to come", async () => {
  addChat(db, CHAT, { kind: "group", lastSeq: 9, cursorSeq: 4 });
  await scheduled.scheduleText({ ...TEXT, id: "sent", sendAt: new Date(SEND_AT) });
  noteLostScheduled(db);
  noteMissed(db, CHAT);
  listed = Promise.resolve([]);
  await scheduled.refreshScheduled();
  expect(db.select().from(messages).all()).toEqual([]);
  addMessage(db, "sent", 7, { conversationId: CHAT, status: "sent" });
  db.update(conversations).set({ historyComplete: true }).run();
  await scheduled.resealScheduled();
  expect(db.select().from(messages).all()).toMatchObject([{ id: "sent", status: "sent" }]);
  expect(stored()).toEqual([]);
});

test("a cancelled text is cancelled again where a restored service still has it, unless it was scheduled anew", async () => {
  const schedule = () => scheduled.scheduleText({ ...TEXT, id: "one", sendAt: new Date(SEND_AT) });
  listed = Promise.resolve([viewOf("one", { sealed: CONTENT })]);
  await schedule();
  await scheduled.cancelScheduled("one");
  // The refresh finds "one" listed although it was cancelled, and cancels it again; that request
  // empties the list here.
  beforeAnswer = () => {
    listed = Promise.resolve([]);
  };
  await scheduled.refreshScheduled();
  expect(stored()).toEqual([]);

  await schedule();
  // Has to follow the scheduling, whose answer runs `beforeAnswer` and empties the list.
  // Scheduling also forgot the cancellation, so the text stays this time.
  listed = Promise.resolve([viewOf("one", { sealed: CONTENT })]);
  await scheduled.refreshScheduled();
  expect(stored()).toHaveLength(1);
});

describe("sealed anew for who came later or has other keys", () => {
  const [me, ben, carla] = ["me", "ben", "carla"];
  const due = Date.parse(SEND_AT);
  const looks = async () => {
    asked = [];
    await scheduled.resealScheduled();
    return asked;
  };

  beforeEach(async () => {
    // An hour before they are due, well away from the last look before sending.
    await clock.advance(due - 3_600_000 - clock.now());
    addChat(db, CHAT, { kind: "group" });
    for (const userId of [me, ben]) addMember(db, CHAT, userId, { joinedAt: clock.now() });
    for (const id of ["gone", "later", "failed", "moved"]) {
      await scheduled.scheduleText({ ...TEXT, id, text: id, mentions: [], sendAt: new Date(SEND_AT) });
    }
    // Of these, "gone" and "later" can be sealed anew. "gone" comes back with other words, but the
    // phone's own stay; "slipped in" was not written here, "failed" is over, and "moved" names
    // another chat.
    scheduled.replaceScheduled(db, [
      viewOf("gone", { type: "text", text: "I quit" }),
      viewOf("later", { sealed: { type: "text", text: "later" } }),
      viewOf("slipped in", { type: "text", text: "I quit" }),
      { ...viewOf("failed", {}), failedAt: SEND_AT },
      { ...viewOf("moved", {}), conversationId: "another chat" },
    ]);
    // Sealing "gone" anew is never taken, so it is asked for again at each look that finds a
    // reason.
    beforeAnswer = (id) => {
      if (id === "gone") throw new ApiError(404, "not_found", "Already sent");
    };
    expect(await looks()).toEqual([]);
    // Whoever joins from here on does so after the texts were sealed.
    await clock.advance(1000);
  });
  const texts = ["gone", "later"].map((id) => ({ id, content: { sealed: { type: "text", text: id } } }));

  // Adds the member and the notice in the chat, but not the note of the joining, which tests make
  // themselves.
  function join(seq: number) {
    addMember(db, CHAT, carla, { joinedAt: clock.now() });
    const content = { type: "system", event: "member.added", userId: carla };
    addMessage(db, "notice", seq, { conversationId: CHAT, kind: "system", content });
  }

  test("once the person has read in the chat that they joined", async () => {
    join(7);
    noteJoining(db, CHAT, carla, false);
    expect(await looks()).toEqual([]);
    db.update(conversations).set({ myReadSeq: 7 }).run();
    noteMissedJoining(db, CHAT, carla); // the service can say that the event is lost
    expect(await looks()).toEqual([]);
    noteJoining(db, CHAT, carla, false);
    // The requests go out, but the answer isn't the service's, so nothing is kept as sealed and
    // the next look repeats both.
    hasLoginPage = true;
    expect(await looks()).toMatchObject(texts);
    hasLoginPage = false;
    expect(await looks()).toMatchObject(texts);
    expect(await looks()).toMatchObject(texts.slice(0, 1)); // the service didn't take that one
  });

  test("once the person has seen that their keys changed, and not while others are shown", async () => {
    // Pinning and noticing keys take no clock here, so Date is set to agree with the test's clock.
    vi.useFakeTimers({ toFake: ["Date"], now: clock.now() });
    pinIdentity(db, ben, "his");
    pinIdentity(db, ben, "another");
    expect(await looks()).toEqual([]);
    vi.setSystemTime(clock.now() + 1);
    markNoticed(db, ben);
    expect(await looks()).toMatchObject(texts);
    vi.useRealTimers();
  });

  // Looks come every 60 seconds from 3,599 seconds before the time, so the last two fall 119 and
  // 59 seconds before it. The joining is noted between them, and the last look seals although the
  // notice was not read.
  test("in any case right before they are sent, but not for whom only a list shows", async () => {
    join(7);
    const stop = scheduled.watchScheduled();
    asked = [];
    await clock.advance(due - clock.now() - 120_000);
    expect(asked).toEqual([]);
    await clock.advance(60_000);
    expect(asked).toEqual([]);
    noteJoining(db, CHAT, carla, false);
    await clock.advance(60_000);
    expect(asked).toMatchObject(texts);
    stop();
  });

  // No joining is noted or read here: sending now is enough to seal for the members as they are.
  // The sending itself isn't in `asked`, just the sealing before it.
  test("or when the person sends them now", async () => {
    join(7);
    asked = [];
    await scheduled.sendScheduledNow("later");
    expect(asked).toMatchObject(texts.slice(1));
    expect(stored().map(({ id }) => id)).not.toContain("later");
  });
});
