/*
 * Runs scheduled messages against an in-memory database, a clock moved by hand and a fake service
 * that records each request. The tests change `isSealed`, `account` and `beforeAnswer` to steer
 * sealing, sign-out and failures, then compare what the service was asked with what the phone
 * stored. `beforeEach` builds all of it anew, so no test sees the rows or requests of another.
 */
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { scheduledMessages } from "../db/schema/queues";
import { ApiError } from "../foundation/api";
import type { OpaqueContent } from "../model/content";
import type { ScheduledMessageView } from "../model/scheduled";
import { createScheduled, type ScheduledServices } from "./scheduled";
import { TestClock } from "./testing/TestClock";

const CHAT = "chat";
const ANN = { userId: "ann", name: "Ann" };
const SEND_AT = "2026-02-01T10:00:00.000Z";

let db: AppDatabase;
let clock: TestClock;
/**
 * When false, `sealContent` gives null and the content is expected to go out plain.
 */
let isSealed: boolean;
let account: string | null;
/** What the service was asked, with the contents as sent. */
let asked: unknown[];
/**
 * Runs once a request is recorded but before its answer: it can throw to make the request fail, or
 * change state while the caller waits.
 */
let beforeAnswer: (id: string) => void;
let scheduled: ReturnType<typeof createScheduled>;

beforeEach(() => {
  db = openDatabase(":memory:").db;
  clock = new TestClock();
  isSealed = true;
  account = "me";
  asked = [];
  beforeAnswer = () => {};
  const e2ee = {
    // Sealing only wraps the content in `sealed`, so a test can tell both forms apart, and
    // `openOwn` unwraps it again.
    sealContent: async (_: string, __: string, ___: string, content: OpaqueContent) =>
      isSealed ? { sealed: content } : null,
    openOwn: (_: AppDatabase, { content }: { content: OpaqueContent }) =>
      "sealed" in content ? (content.sealed as OpaqueContent) : content,
  };
  const answer = async (id: string, content: unknown, mentions?: string[]) => {
    asked.push({ id, content, mentions });
    // Gives control back first, so that the answer arrives later, as it would from a network.
    await null;
    beforeAnswer(id);
    return viewOf(id, content as OpaqueContent);
  };
  const api = {
    conversations: {
      schedule: async (_: string, body: { id: string; content: OpaqueContent; mentions?: string[] }) =>
        answer(body.id, body.content, body.mentions),
    },
    scheduled: {
      reseal: async (id: string, content: unknown, mentions?: string[]) => answer(id, content, mentions),
    },
  };
  // The other requests are not made here.
  const services = { db, clock, e2ee, api, signedInAs: () => account } as unknown as ScheduledServices;
  // `signedInAs` reads `account` at each call, so a test can sign out in the middle of a request.
  scheduled = createScheduled(services);
});

function viewOf(id: string, content: OpaqueContent): ScheduledMessageView {
  const times = { sendAt: SEND_AT, createdAt: SEND_AT, failedAt: null, failure: null };
  return { id, conversationId: CHAT, kind: "text", content, replyToId: null, ...times };
}

function stored() {
  return db.select().from(scheduledMessages).all();
}

/**
 * Ann is mentioned twice on purpose: the service is expected to get her id once, while the stored
 * content keeps both mentions.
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

test("a request that fails, or is answered after signing out, stores nothing", async () => {
  const schedule = () => scheduled.scheduleText({ ...TEXT, sendAt: new Date(SEND_AT) });
  beforeAnswer = () => {
    throw new ApiError(0, "network", "Could not reach the server");
  };
  await expect(schedule()).rejects.toThrow("Could not reach the server");
  beforeAnswer = () => {
    account = null;
  };
  // Signing out isn't an error: the call resolves, but the answer is dropped.
  await schedule();
  expect(stored()).toEqual([]);
});

test("new members can read what is still to be sent", async () => {
  const errors: unknown[] = [];
  // With `failedAt` set, this one is expected to be left out when the others are sealed again.
  const failed = { ...viewOf("failed", { type: "text", text: "x" }), failedAt: SEND_AT };
  const texts = ["gone", "later"].map((id) => viewOf(id, { type: "text", text: id }));
  scheduled.replaceScheduled(db, [failed, viewOf("empty", { type: "text", text: "" }), ...texts]);
  const addMember = () => scheduled.resealScheduledSoon(CHAT, (error) => errors.push(error));
  beforeAnswer = (id) => {
    // "gone" comes first, so this also shows that a 404 neither stops "later" nor reaches
    // `errors`.
    if (id === "gone") throw new ApiError(404, "not_found", "Already sent");
  };

  // The wait is 2000 ms and starts over with each call: the second call, at 1000, moves the
  // requests from 2000 to 3000. At 2999 nothing has been asked, and one millisecond later each
  // message is asked for once, not twice.
  addMember();
  await clock.advance(1000);
  addMember();
  await clock.advance(1999);
  expect(asked).toEqual([]);
  await clock.advance(1);
  expect(asked).toMatchObject([{ id: "gone" }, { id: "later", content: { sealed: { text: "later" } } }]);
  expect(errors).toEqual([]);

  // Unlike a 404, this failure has to reach the callback, and just once.
  beforeAnswer = () => {
    throw new ApiError(500, "internal", "Down");
  };
  addMember();
  await clock.advance(2000);
  expect(errors).toMatchObject([{ status: 500 }]);
});
