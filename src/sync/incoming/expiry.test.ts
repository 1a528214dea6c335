import { eq } from "drizzle-orm";
import { beforeEach, expect, test } from "vitest";
import { createE2ee } from "../../crypto/core";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { conversations, messageEdits, messages, reactions } from "../../db/schema/chats";
import { sealedReactions } from "../../db/schema/encryption";
import { ftsIndex } from "../../db/search";
import { api } from "../../foundation/endpoints";
import { uuidv7 } from "../../model/ids";
import { createSyncAccount, type SyncAccount } from "../account";
import { TestClock } from "../testing/TestClock";
import { testEngine } from "../testing/testEngine";
import { keepVersion } from "./editHistory";
import { DISAPPEARED, sweepExpiredLocally, takeCleared, wipeCleared } from "./expiry";

const HOUR_MS = 3_600_000;

const chat = uuidv7();
let db: AppDatabase;
let account: SyncAccount;

beforeEach(() => {
  db = openDatabase(":memory:").db;
  account = createSyncAccount(uuidv7(), createE2ee({ session: () => null, keys: api.keys }));
  db.insert(conversations)
    .values({ id: chat, kind: "group", createdAt: 0, updatedAt: 0, oldestSeq: 35 })
    .run();
});

function store(id: string, message: Partial<typeof messages.$inferInsert>) {
  const content = {
    type: "text",
    text: "words",
    attachments: [{ blobId: `file of ${id}`, mime: "image/jpeg" }],
  };
  const row = {
    id,
    conversationId: chat,
    senderId: "ana",
    kind: "text" as const,
    content,
    clientTs: 1,
    ...message,
  };
  db.insert(messages).values(row).run();
  db.insert(reactions).values({ messageId: id, userId: "ana", emoji: "👍", createdAt: 1 }).run();
  const sealed = { e2ee: 1 as const, sk: "", it: 0, dv: "", n: "", c: "", sg: "" };
  const reaction = { messageId: id, userId: "ana", conversationId: chat, sealed, createdAt: 1 };
  db.insert(sealedReactions)
    .values({ id: `of ${id}`, ...reaction })
    .run();
  keepVersion(db, { id, content, editedAt: null, encrypted: false });
  ftsIndex(db, new Map([[id, message.hiddenLocally ? null : "words"]]));
}

/** The messages of which anything is left, by table. */
function left() {
  const idsIn = (table: typeof reactions | typeof messageEdits | typeof sealedReactions) =>
    [
      ...new Set(
        db
          .select()
          .from(table)
          .all()
          .map(({ messageId }) => messageId),
      ),
    ].sort();
  return {
    shown: db
      .select()
      .from(messages)
      .where(eq(messages.hiddenLocally, false))
      .all()
      .map(({ id }) => id),
    reactions: idsIn(reactions),
    sealedReactions: idsIn(sealedReactions),
    versions: idsIn(messageEdits),
    found: db
      .all<{ id: string }>("select message_id as id from messages_fts where body match 'words'")
      .map(({ id }) => id),
  };
}

test("a clear leaves nothing of what it covers, and nothing else changes", () => {
  store("a", { seq: 35, starredAt: 1, transcript: "words" });
  store("b", { seq: 40, hiddenLocally: true });
  store("c", { seq: 41 });
  store("d", { seq: null, status: "pending" });
  wipeCleared(db, chat, 40, account);

  const rest = ["c", "d"];
  expect(left()).toEqual({
    ...{ shown: rest, reactions: rest, sealedReactions: rest, versions: rest, found: rest },
  });
  const cleared = db.select().from(messages).where(eq(messages.id, "a")).get();
  expect(cleared).toMatchObject({ content: {}, starredAt: null, transcript: null });
  expect(takeCleared(account)).toEqual({ ids: ["a"], files: [{ blobId: "file of a", mime: "image/jpeg" }] });
  expect(takeCleared(account)).toEqual({ ids: [], files: [] });
  expect(db.select().from(conversations).get()).toMatchObject({ clearedSeq: 40, historyComplete: true });

  wipeCleared(db, chat, 20, account);
  expect(db.select().from(conversations).get()?.clearedSeq).toBe(40);
});

test.each([
  ["runs ahead", -HOUR_MS, 0],
  ["ran behind and was put right", HOUR_MS, HOUR_MS],
])("a restart loses no disappearing message when the phone's clock %s", async (_, offset, correction) => {
  const { engine, clock, transport } = testEngine({ db });
  engine.start();
  transport.receive({ type: "pong", serverTime: new Date(clock.now() + offset).toISOString() });
  engine.stop();
  store("message", { expiresAt: clock.now() + offset + 60_000 });

  const later = new TestClock(clock.now() + correction);
  testEngine({ db, clock: later }).engine.start();
  expect(left().shown).toEqual(["message"]);
});

test("nor does a phone whose clock is put right while the app runs, until the service has told the time", async () => {
  const { engine, clock, transport } = testEngine({ db });
  engine.start();
  const tell = () => transport.receive({ type: "pong", serverTime: new Date(trueTime()).toISOString() });
  let behind = HOUR_MS;
  const trueTime = () => clock.now() + behind;
  tell();
  store("message", { expiresAt: trueTime() + 60_000 });
  clock.putBack(-HOUR_MS);
  behind = 0;
  engine.sweepExpired();
  expect(left().shown).toEqual(["message"]);
  tell();
  await clock.advance(70_000);
  expect(left().shown).toEqual([]);
});

test("only sent messages expire", () => {
  store("due", { expiresAt: 100 });
  store("later", { expiresAt: 101 });
  store("never", {});
  store("unsent", { expiresAt: 100, status: "pending" });
  const seen: unknown[] = [];
  expect(sweepExpiredLocally(db, 100, (content) => seen.push(content.text))).toEqual(["due"]);
  expect(sweepExpiredLocally(db, 100, (content) => seen.push(content.text))).toEqual([]);
  expect(seen).toEqual(["words"]);

  const rest = ["later", "never", "unsent"];
  expect(left()).toEqual({
    ...{ shown: rest, reactions: rest, sealedReactions: rest, versions: rest, found: rest },
  });
  expect(db.select().from(messages).get()).toMatchObject({ content: {}, deletedAt: DISAPPEARED });
});
