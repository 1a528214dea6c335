import { eq, sql } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { TestPhone, TestService } from "../../crypto/testing/phones";
import { messageEdits, messages, reactions } from "../../db/schema/chats";
import { restoredMarks } from "../../db/schema/encryption";
import { kv, outbox } from "../../db/schema/queues";
import { clearedViewOnce } from "../../media-pipeline/viewOnce";
import type { OpaqueContent } from "../../model/content";
import { uuidv7 } from "../../model/ids";
import { WIPED_CONTENT } from "../../model/keys";
import type { MessageView } from "../../model/views";
import { createSyncAccount, type SyncAccount } from "../account";
import { isoAt, messageView, NOON } from "../testing/records";
import { applyDeletion, applyEdit } from "./applyEdits";
import { applyHistoryPage, applyReceipt, upsertMessage, upsertMessages } from "./applyMessages";

let ana: TestPhone;
let ben: TestPhone;
let chat: string;
let account: SyncAccount;

beforeEach(async () => {
  const service = new TestService();
  [ana, ben] = [new TestPhone(service), new TestPhone(service)];
  chat = service.newChat(ana, ben);
  account = createSyncAccount(ben.userId, ben.core, () => NOON);
  await ana.send(chat); // gives Ben her key
  await ben.sync();
});

const text = (words: string) => ({ type: "text", text: words });
const fromAna = (message: Partial<MessageView> = {}) =>
  messageView({ conversationId: chat, senderId: ana.userId, ...message });
const receive = (message: MessageView) => upsertMessage(ben.db, message, account);
const stored = (id: string) => ben.db.select().from(messages).where(eq(messages.id, id)).get();
const countOf = (table: SQLiteTable) => ben.db.select().from(table).all().length;
const found = (words: string) =>
  ben.db.all<{ id: string }>(sql`select message_id as id from messages_fts where body match ${words}`);

async function seal(id: string, content: OpaqueContent, kind = "text"): Promise<OpaqueContent> {
  return (await ana.core.sealContent(chat, id, kind, content))!;
}

/** An envelope whose key never comes. */
async function lock(id: string, content: OpaqueContent): Promise<OpaqueContent> {
  return { ...(await seal(id, content)), sk: "AAAAAAAAAAAAAAAAAAAAAA" };
}

/** How a message stands on the screen. */
function shown(id: string): string {
  const message = stored(id);
  if (!message) return "nothing";
  if (message.hiddenLocally) return "hidden";
  if (message.deletedAt !== null) return "deleted";
  if (message.undecryptable) return "locked";
  return message.content.cleared ? "cleared" : String(message.content.text);
}

test("what can't be opened is stored, too, with something endless beside it", async () => {
  const id = uuidv7();
  const endless = JSON.parse("[".repeat(9000) + "]".repeat(9000));
  receive(fromAna({ id, content: { ...(await lock(id, text("new"))), endless } }));
  expect(shown(id)).toBe("locked");
});

describe("a message that is here meets the service's copy of it", () => {
  const arrivals: Record<string, (id: string) => Promise<Partial<MessageView>>> = {
    clear: async () => ({ content: text("new") }),
    sealed: async (id) => ({ content: await seal(id, text("new")), editedAt: isoAt(5) }),
    locked: async (id) => ({ content: await lock(id, text("new")) }),
    "locked, corrected": async (id) => ({ content: await lock(id, text("new")), editedAt: isoAt(5) }),
    "locked, sent anew": async (id) => ({ content: await lock(id, text("new")), createdAt: isoAt(5) }),
    wiped: async () => ({ content: WIPED_CONTENT }),
    deleted: async () => ({ content: {}, deletedAt: isoAt(5) }),
    "deleted, had an end": async () => ({ content: {}, deletedAt: isoAt(5), expiresAt: isoAt(9) }),
  };
  const change = (id: string, changes: Partial<typeof messages.$inferSelect>) =>
    ben.db.update(messages).set(changes).where(eq(messages.id, id)).run();
  const before: Record<string, (id: string) => Promise<void>> = {
    nothing: async () => {},
    clear: async (id) => receive(fromAna({ id, content: text("old") })),
    sealed: async (id) => receive(fromAna({ id, content: await seal(id, text("old")) })),
    locked: async (id) => receive(fromAna({ id, content: await lock(id, text("old")) })),
    deleted: async (id) => receive(fromAna({ id, content: {}, deletedAt: isoAt(1) })),
    "hidden here": async (id) => {
      receive(fromAna({ id, content: text("old") }));
      change(id, { hiddenLocally: true });
    },
    "viewed once": async (id) => {
      receive(fromAna({ id, kind: "viewonce" }));
      change(id, { content: { ...clearedViewOnce({ media: "image" }) } });
    },
    "edited here": async (id) => {
      receive(fromAna({ id, content: text("draft") }));
      change(id, { content: text("old"), editedAt: NOON });
      const op = { id, conversationId: chat, op: "message.edit" as const, createdAt: NOON };
      ben.db
        .insert(outbox)
        .values({ ...op, payload: { messageId: id } })
        .run();
    },
  };

  test.each([
    // clear, sealed, locked, corrected, sent anew, wiped, deleted, deleted and had an end
    ["nothing", ["new", "new", "locked", "locked", "locked", "hidden", "deleted", "hidden"]],
    ["clear", ["new", "new", "old", "locked", "locked", "old", "deleted", "hidden"]],
    ["sealed", ["old", "new", "old", "locked", "locked", "old", "deleted", "hidden"]],
    ["locked", ["locked", "new", "locked", "locked", "locked", "hidden", "deleted", "hidden"]],
    ["deleted", ["deleted", "deleted", "deleted", "deleted", "deleted", "hidden", "deleted", "hidden"]],
    ["hidden here", ["hidden", "hidden", "hidden", "hidden", "hidden", "hidden", "hidden", "hidden"]],
    ["viewed once", ["cleared", "cleared", "cleared", "cleared", "cleared", "cleared", "deleted", "hidden"]],
    ["edited here", ["old", "old", "old", "old", "old", "old", "deleted", "hidden"]],
  ])("%s", async (state, expected) => {
    const outcomes = [];
    for (const arrival of Object.values(arrivals)) {
      const id = uuidv7();
      await before[state]!(id);
      const view = fromAna({ id, ...(await arrival(id)) });
      receive(view);
      const outcome = shown(id);
      receive(view);
      expect(shown(id), "again").toBe(outcome);
      outcomes.push(outcome);
      // Search finds what is shown and nothing else.
      const isReadable = outcome === "old" || outcome === "new";
      expect(found("old OR new OR draft").filter((row) => row.id === id)).toHaveLength(isReadable ? 1 : 0);
      if (isReadable) expect(found(outcome).some((row) => row.id === id)).toBe(true);
    }
    expect(outcomes).toEqual(expected);
  });

  test("a wiped copy does not open a sealed message to a text of the service", async () => {
    const id = uuidv7();
    receive(fromAna({ id, content: await seal(id, text("old")) }));
    receive(fromAna({ id, content: WIPED_CONTENT }));
    receive(fromAna({ id, content: text("forged") }));
    expect(shown(id)).toBe("old");
  });

  test("nobody else's message takes its place", () => {
    const id = uuidv7();
    const forged = fromAna({ id, content: text("forged"), seq: 2 });
    const sender = messageView({ ...forged, senderId: uuidv7() });
    const message = fromAna({ id, content: text("old") });
    upsertMessages(ben.db, [message, sender], account);
    receive(sender);
    receive(messageView({ ...forged, conversationId: uuidv7() }));
    expect(shown(id)).toBe("old");
  });

  test("a sealed message is opened once, however often its copy comes", async () => {
    const openContent = vi.fn(ben.core.openContent);
    account = createSyncAccount(ben.userId, { ...ben.core, openContent }, () => NOON);
    const id = uuidv7();
    const message = fromAna({ id, content: await seal(id, text("old")) });
    for (let copies = 0; copies < 3; copies++) receive(message);
    expect(openContent).toHaveBeenCalledTimes(1);
  });

  test("a message that the service lost and got again says what it says now", async () => {
    const id = uuidv7();
    receive(fromAna({ id, content: await seal(id, text("old")) }));
    receive(fromAna({ id, content: await seal(id, text("new")), createdAt: isoAt(5) }));
    expect(shown(id)).toBe("new");
  });

  test("the phone's own message becomes sent and keeps its time, its star and its files", () => {
    const file = { blobId: uuidv7(), mime: "image/jpeg", size: 1 };
    const id = uuidv7();
    const content = { type: "image", attachments: [{ ...file, localUri: "file:///own.jpg" }] };
    const row = { id, conversationId: chat, senderId: ben.userId, kind: "image" as const, content };
    ben.db
      .insert(messages)
      .values({ ...row, clientTs: 7, starredAt: 8, status: "pending" })
      .run();
    receive(
      messageView({
        ...{ id, conversationId: chat, senderId: ben.userId, kind: "image", seq: 4 },
        content: { type: "image", attachments: [file] },
      }),
    );
    expect(stored(id)).toMatchObject({
      status: "sent",
      seq: 4,
      clientTs: 7,
      starredAt: 8,
      serverTs: NOON,
      content,
    });
  });
});

test("cleared messages do not come back", () => {
  ben.db.run(sql`update conversations set cleared_seq = 5`);
  const [cleared, later] = [fromAna({ seq: 5 }), fromAna({ seq: 6 })];
  applyHistoryPage(ben.db, chat, { messages: [cleared, later], reactions: [], hasMore: true }, account);
  expect([shown(cleared.id), shown(later.id)]).toEqual(["nothing", "hello"]);
});

test("a new message takes the marks and the content that were kept for it", () => {
  const [hidden, starred, kept, useless] = [uuidv7(), uuidv7(), uuidv7(), uuidv7()];
  ben.db
    .insert(restoredMarks)
    .values([
      { messageId: hidden, hidden: true },
      { messageId: starred, starredAt: 5 },
    ])
    .run();
  ben.db
    .insert(kv)
    .values([
      { key: `kept:${kept}`, value: JSON.stringify(text("kept")) },
      { key: `kept:${useless}`, value: "{not json" },
    ])
    .run();
  for (const id of [hidden, starred]) receive(fromAna({ id }));
  for (const id of [kept, useless]) receive(fromAna({ id, content: WIPED_CONTENT }));
  expect([hidden, starred, kept, useless].map(shown)).toEqual(["hidden", "hello", "kept", "hidden"]);
  expect(stored(starred)?.starredAt).toBe(5);
  expect(countOf(restoredMarks)).toBe(0);
  expect(countOf(kv)).toBe(0);
});

describe("contents come clean", () => {
  const safe = { blobId: uuidv7(), mime: "image/jpeg", size: 1 };
  const hostile = {
    type: "image",
    attachments: [
      { ...safe, localUri: "file:///data/keys", localThumbUri: "file:///data/keys" },
      { ...safe, blobId: "../../keys" },
      { ...safe, thumbBlobId: "../../keys" },
    ],
    preview: { url: "https://example.com", image: { ...safe, blobId: "../../keys" } },
  };
  const clean = { type: "image", attachments: [safe], preview: { url: "https://example.com" } };

  test.each(["clear", "sealed", "edited", "edited and sealed", "opened late"])("%s", async (road) => {
    const id = uuidv7();
    const isSealed = road.includes("sealed") || road === "opened late";
    const content = isSealed ? await seal(id, hostile, "image") : hostile;
    if (road.startsWith("edited")) {
      receive(fromAna({ id, kind: "image", content: { type: "image" } }));
      applyEdit(ben.db, edit(id, content, 1), account);
    } else if (road === "opened late") {
      // Until then the key seems to be somebody else's.
      ben.db.run(sql`update sender_keys set sender_user_id = '-' || sender_user_id`);
      receive(fromAna({ id, kind: "image", content }));
      expect(stored(id)?.undecryptable).toBe(true);
      ben.db.run(sql`update sender_keys set sender_user_id = substr(sender_user_id, 2)`);
      ben.core.retryUndecryptable(ben.db);
    } else {
      receive(fromAna({ id, kind: "image", content }));
    }
    expect(stored(id)?.content).toEqual(clean);
  });
});

function edit(messageId: string, content: OpaqueContent, minute: number) {
  const event = { conversationId: chat, seq: 9, actorId: ana.userId, createdAt: isoAt(minute) };
  return { ...event, type: "message.edited" as const, messageId, content, editedAt: isoAt(minute) };
}

function deletion(messageId: string) {
  const event = { conversationId: chat, seq: 9, actorId: ana.userId, createdAt: isoAt(9) };
  return { ...event, type: "message.deleted" as const, messageId, deletedAt: isoAt(9) };
}

describe("edits and deletions", () => {
  test.each<[string, Partial<MessageView>, ((id: string) => void)[], string]>([
    ["an early edit waits for its message", {}, [(id) => editTo(id, "edited", 3)], "edited"],
    ["unless that is newer", { editedAt: isoAt(3) }, [(id) => editTo(id, "edited", 3)], "hello"],
    ["the last early edit counts", {}, [(id) => editTo(id, "one", 3), (id) => editTo(id, "two", 4)], "two"],
    [
      "a deletion beats an edit after it",
      {},
      [(id) => remove(id), (id) => editTo(id, "edited", 3)],
      "deleted",
    ],
    [
      "a deletion replaces an early edit",
      {},
      [(id) => editTo(id, "edited", 3), (id) => remove(id)],
      "deleted",
    ],
    ["a disappearing message leaves no trace", { expiresAt: isoAt(60) }, [(id) => remove(id)], "hidden"],
  ])("%s", (_, message, early, expected) => {
    const id = uuidv7();
    for (const change of early) change(id);
    receive(fromAna({ id, ...message }));
    expect(shown(id)).toBe(expected);
    expect(account.heldChanges.take(id)).toBeUndefined();
  });

  const editTo = (id: string, words: string, minute: number) =>
    applyEdit(ben.db, edit(id, text(words), minute), account);
  const remove = (id: string) => applyDeletion(ben.db, deletion(id), account);

  test("only 200 wait", () => {
    const ids = Array.from({ length: 201 }, () => uuidv7());
    for (const id of ids) editTo(id, "edited", 3);
    for (const id of ids.slice(0, 2)) receive(fromAna({ id }));
    expect(ids.slice(0, 2).map(shown)).toEqual(["hello", "edited"]);
  });

  test.each<[string, (id: string) => unknown]>([
    ["wiped", (id) => applyEdit(ben.db, edit(id, WIPED_CONTENT, 3), account)],
    ["unsealed", (id) => editTo(id, "forged", 3)],
  ])("a sealed message takes no %s edit", async (_, change) => {
    const id = uuidv7();
    receive(fromAna({ id, content: await seal(id, text("old")) }));
    change(id);
    expect(shown(id)).toBe("old");
    expect(stored(id)?.editedAt).toBeNull();
  });

  test("an edit brings back nothing that was cleared here", () => {
    const message = fromAna();
    receive(message);
    ben.db.update(messages).set({ hiddenLocally: true, content: {} }).run();
    editTo(message.id, "secret", 3);
    expect(stored(message.id)?.content).toEqual({});
    expect(found("secret")).toEqual([]);
  });

  test("the replaced versions stay, one for each change", async () => {
    const message = fromAna();
    receive(message);
    editTo(message.id, "hello", 1);
    editTo(message.id, "second", 2);
    applyEdit(ben.db, edit(message.id, await lock(message.id, text("third")), 3), account);
    expect(shown(message.id)).toBe("locked");
    const versions = ben.db.select().from(messageEdits).all();
    expect(versions.map(({ content, editedAt }) => [content.text, editedAt])).toEqual([
      ["hello", Date.parse(isoAt(1))],
      ["second", Date.parse(isoAt(2))],
    ]);
  });

  const poll = (question: string, ids: string) => {
    const options = [...ids].map((id) => ({ id, text: id }));
    return { type: "poll", question, options, multiple: false };
  };

  test("a poll keeps its options, also when the service's copy of it comes before the edit", async () => {
    const message = fromAna({ kind: "poll", content: poll("Where?", "ab") });
    receive(message);
    const copy = { ...message, editedAt: isoAt(1) };
    receive({ ...copy, content: poll("When?", "cd") });
    expect(stored(message.id)?.content).toEqual(poll("When?", "ab"));
    applyEdit(ben.db, edit(message.id, await lock(message.id, {}), 2), account);
    receive({ ...copy, content: await seal(message.id, poll("Why?", "cd"), "poll"), editedAt: isoAt(3) });
    expect(stored(message.id)?.content).toEqual(poll("Why?", "ab"));
  });

  test("an edit that can't be opened does not free a poll from its rules", async () => {
    const message = fromAna({ kind: "poll", content: poll("Where?", "ab") });
    receive(message);
    applyEdit(ben.db, edit(message.id, await lock(message.id, {}), 1), account);
    applyEdit(ben.db, edit(message.id, await seal(message.id, poll("When?", "cd"), "poll"), 2), account);
    expect(stored(message.id)?.content).toEqual(poll("When?", "ab"));
  });

  test("a deletion takes reactions and versions along", () => {
    const message = fromAna();
    receive(message);
    editTo(message.id, "second", 2);
    const reaction = { messageId: message.id, userId: ben.userId, emoji: "👍", createdAt: 1 };
    ben.db.insert(reactions).values(reaction).run();
    remove(message.id);
    expect([countOf(reactions), countOf(messageEdits), found("second").length]).toEqual([0, 0, 0]);
    expect(stored(message.id)).toMatchObject({ content: {}, deletedAt: Date.parse(isoAt(9)) });
  });
});

test("receipts only ever raise marks", () => {
  const member = { conversationId: chat, userId: ben.userId };
  const marks = () =>
    ben.db.get<object>(sql`
      select delivered_seq as delivered, read_seq as read, my_read_seq as mine
      from conversation_members join conversations on id = conversation_id where user_id = ${ben.userId}`);
  applyReceipt(ben.db, { ...member, deliveredSeq: 4, readSeq: null }, ben.userId);
  expect(marks()).toEqual({ delivered: 4, read: null, mine: 0 });
  applyReceipt(ben.db, { ...member, deliveredSeq: 3, readSeq: 3 }, ben.userId);
  expect(marks()).toEqual({ delivered: 4, read: 3, mine: 3 });
  applyReceipt(ben.db, { ...member, deliveredSeq: 1, readSeq: 1 }, ben.userId);
  expect(marks()).toEqual({ delivered: 4, read: 3, mine: 3 });
});
