import { and, eq, not, sql } from "drizzle-orm";
import { noteReaders } from "../../crypto/readers";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import type { ConversationMember } from "../../db/peopleQueries";
import { conversationMembers, conversations, messages, pins } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { writeRows } from "../../db/writeRows";
import type { ConversationEvent } from "../../model/events";
import type { ConversationView, MemberView, MessageView } from "../../model/views";
import type { SyncAccount } from "../account";
import { applyPlansOfViews } from "../plans/planLists";
import { msOr, msOrNull } from "../times";
import { upsertMessages } from "./applyMessages";
import { wipeCleared } from "./expiry";
import { writeNotice } from "./notices";

export function applyConversationView(db: AppDatabase, view: ConversationView, account: SyncAccount) {
  applyConversationViews(db, [view], account);
}

/**
 * For what a request was answered. The socket can be faster: a view that ends before the chat's cursor is older than
 * what is stored, but for the person's own settings, which have no events.
 */
export function applyAnsweredView(db: AppDatabase, view: ConversationView, account: SyncAccount) {
  const isChat = eq(conversations.id, view.id);
  const chat = db.select({ cursorSeq: conversations.cursorSeq }).from(conversations).where(isChat).get();
  if (!chat || view.lastSeq >= chat.cursorSeq) return applyConversationView(db, view, account);
  db.transaction((tx) => {
    tx.update(conversations)
      .set({ ...ownSettings(view), notifyLevel: view.notifyLevel ?? undefined })
      .where(isChat)
      .run();
    applyMarks(tx, [view], account);
  });
  account.chatWatchers.get(view.id)?.();
}

export function applyConversationViews(db: AppDatabase, told: ConversationView[], account: SyncAccount) {
  const write = (tx: AppDatabase) => {
    const now = account.now();
    const views = withStoredPeople(tx, told);
    const lastMessages = newsAmong(
      tx,
      views.flatMap(({ lastMessage }) => lastMessage ?? []),
    );
    writeChats(tx, views, account.meId, now);
    applyMarks(tx, views, account);
    writeMembers(tx, views, now);
    writePins(tx, views, now);
    applyPlansOfViews(tx, views);

    // It comes without its reactions, so it doesn't count for `oldestSeq`: the first page of history has it again.
    upsertMessages(tx, lastMessages, account);
  };
  account.heldChanges.restoredOnFailure(() => db.transaction(write));
  for (const { id } of told) account.chatWatchers.get(id)?.();
}

/**
 * What happens to those that are here comes as events, or with a page of history. Nor are those stored that this phone
 * should have had already: there the service went back to an older state, and they would hide what else has changed its
 * place.
 */
function newsAmong(db: AppDatabase, list: MessageView[]): MessageView[] {
  const ids = list.map((message) => message.id);
  const stored = db.select({ id: messages.id }).from(messages).where(oneOf(messages.id, ids)).all();
  const storedIds = new Set(stored.map(({ id }) => id));
  const chatIds = list.map(({ conversationId }) => conversationId);
  const rows = db.select().from(conversations).where(oneOf(conversations.id, chatIds)).all();
  const chats = new Map(rows.map((chat) => [chat.id, chat]));
  return list.filter(({ id, conversationId, seq }) => {
    if (storedIds.has(id)) return false;
    const chat = chats.get(conversationId);
    if (!chat || seq > chat.cursorSeq) return true;
    return !chat.historyComplete && seq < (chat.oldestSeq ?? Number.POSITIVE_INFINITY);
  });
}

/** For the event that brought this account into a chat which wasn't stored yet: only its notice is missing. */
export function noteMemberAdded(db: AppDatabase, event: ConversationEvent) {
  if (event.type === "member.added") writeNotice(db, event);
}

/**
 * For a chat that starts afresh. Its numbers may mean other events than before, and with a mark that is too high new
 * messages would look read or be dropped as cleared.
 */
export function lowerMarks(db: AppDatabase, view: ConversationView, account: SyncAccount) {
  const { id, clearedSeq = 0, members } = view;
  const readSeq = members.find(({ userId }) => userId === account.meId)?.readSeq ?? 0;
  db.transaction((tx) => {
    tx.update(conversations)
      .set({
        clearedSeq: sql`min(${conversations.clearedSeq}, ${clearedSeq})`,
        myReadSeq: sql`min(${conversations.myReadSeq}, ${readSeq})`,
      })
      .where(eq(conversations.id, id))
      .run();
    writeMembers(tx, withStoredPeople(tx, [view]), account.now(), "min");
    tx.delete(outbox)
      .where(and(eq(outbox.conversationId, id), eq(outbox.op, "read")))
      .run();
  });
}

/**
 * A chat keeps its kind, and a direct one its people, whatever a view says: nobody takes a friend's place under the
 * same name, and no third reads along.
 */
function withStoredPeople(db: AppDatabase, views: ConversationView[]): ConversationView[] {
  const { id, kind } = conversations;
  const isInDirect = and(eq(conversationMembers.conversationId, id), eq(kind, "direct"));
  const rows = db
    .select({ id, kind, member: conversationMembers })
    .from(conversations)
    .leftJoin(conversationMembers, isInDirect)
    .where(oneOf(id, idsOf(views)))
    .all();
  const chats = new Map(rows.map((row) => [row.id, { kind: row.kind, people: [] as MemberView[] }]));
  for (const { id, member } of rows) if (member) chats.get(id)!.people.push(viewOf(member));
  return views.map((view) => {
    const chat = chats.get(view.id);
    if (!chat) return view;
    const told = new Map(view.members.map((member) => [member.userId, member]));
    const people = chat.people.map((member) => told.get(member.userId) ?? member);
    return { ...view, kind: chat.kind, members: people.length > 0 ? people : view.members };
  });
}

function viewOf(member: ConversationMember): MemberView {
  const isoTime = (time: number) => new Date(time).toISOString();
  const { joinedAt, leftAt } = member;
  return { ...member, joinedAt: isoTime(joinedAt), leftAt: leftAt === null ? null : isoTime(leftAt) };
}

function writeChats(db: AppDatabase, views: ConversationView[], meId: string, now: number) {
  const rows = views.map((view) => {
    const { id, kind, name, avatarBlobId, createdBy, lastSeq, members } = view;
    const me = members.find(({ userId }) => userId === meId);
    return {
      ...{ id, kind, name, avatarBlobId, createdBy, lastSeq },
      createdAt: msOr(view.createdAt, now),
      updatedAt: msOr(view.updatedAt, now),
      lastMessageAt: lastMessageAt(view),
      ...ownSettings(view),
      left: !me || Boolean(me.leftAt),
      expireSeconds: view.expireSeconds ?? null,
      noteToSelf: kind === "direct" && members.length > 0 && members.every(({ userId }) => userId === meId),
      channel: view.channel === true,
      community: view.community === true,
      myReadSeq: me?.readSeq ?? 0,
      cursorSeq: lastSeq,
      historyComplete: lastSeq === 0,
      arrivedAt: now,
      // Left out, they keep what is stored; the last two also know null.
      permissions: view.permissions ?? undefined,
      postMessages: view.postMessages ?? undefined,
      notifyLevel: view.notifyLevel ?? undefined,
      welcome: view.welcome,
      communityId: view.communityId,
    };
  });
  writeRows(db, conversations, rows, {
    key: ["id"],
    keep: ["cursorSeq", "historyComplete"],
    merge: {
      lastSeq: "max(last_seq, excluded.last_seq)",
      myReadSeq: "max(my_read_seq, excluded.my_read_seq)",
      arrivedAt: `iif("left" and not excluded."left", excluded.arrived_at, arrived_at)`,
    },
  });
}

/** How the person keeps the chat. */
function ownSettings(view: ConversationView) {
  return {
    mutedUntil: msOrNull(view.mutedUntil),
    pinnedAt: msOrNull(view.pinnedAt),
    archivedAt: msOrNull(view.archivedAt),
    favoriteAt: msOrNull(view.favoriteAt),
    markedUnread: view.markedUnread ?? false,
    removedSeq: view.removedSeq ?? 0,
  };
}

function lastMessageAt({ lastMessageAt, lastMessage }: ConversationView): number | null {
  return Math.max(msOrNull(lastMessageAt) ?? 0, msOrNull(lastMessage?.createdAt) ?? 0) || null;
}

/** A clear only ever reaches further, and the beginning of encryption further back. */
function applyMarks(db: AppDatabase, views: ConversationView[], account: SyncAccount) {
  const { id, clearedSeq, e2eeSince } = conversations;
  const stored = db
    .select({ id, clearedSeq, e2eeSince })
    .from(conversations)
    .where(oneOf(id, idsOf(views)))
    .all();
  const chats = new Map(stored.map((chat) => [chat.id, chat]));
  for (const view of views) {
    const chat = chats.get(view.id);
    if (!chat) continue;
    if (view.clearedSeq && view.clearedSeq > chat.clearedSeq) {
      wipeCleared(db, view.id, view.clearedSeq, account);
    }
    const sealedSince = msOrNull(view.e2eeSince);
    if (sealedSince !== null && sealedSince < (chat.e2eeSince ?? Infinity)) {
      account.e2ee.markEncrypted(db, view.id, sealedSince);
    }
  }
}

function writeMembers(db: AppDatabase, views: ConversationView[], now: number, mark: "max" | "min" = "max") {
  const rows = views.flatMap(({ id: conversationId, members }) =>
    members.map(({ userId, role, joinedAt, leftAt, deliveredSeq, readSeq }) => ({
      ...{ conversationId, userId, role, readSeq },
      joinedAt: msOr(joinedAt, now),
      leftAt: msOrNull(leftAt),
      deliveredSeq: deliveredSeq ?? 0,
    })),
  );
  const { conversationId, userId } = conversationMembers;
  const listed = rows.map((row) => `${row.conversationId} ${row.userId}`);
  const isListed = oneOf(sql`${conversationId} || ' ' || ${userId}`, listed);
  db.delete(conversationMembers)
    .where(and(oneOf(conversationId, idsOf(views)), not(isListed)))
    .run();
  writeRows(db, conversationMembers, rows, {
    key: ["conversationId", "userId"],
    merge: {
      deliveredSeq: `${mark}(delivered_seq, excluded.delivered_seq)`,
      // Null, and so is the larger of the two, when the member stopped sharing it.
      readSeq: `${mark}(excluded.read_seq, coalesce(read_seq, 0))`,
    },
  });
  noteReaders(db, idsOf(views), now);
}

function writePins(db: AppDatabase, views: ConversationView[], now: number) {
  const rows = views.flatMap((view) =>
    view.pins.map(({ messageId, pinnedBy, pinnedAt }) => ({
      ...{ messageId, pinnedBy },
      conversationId: view.id,
      pinnedAt: msOr(pinnedAt, now),
    })),
  );
  const listed = rows.map(({ messageId }) => messageId);
  db.delete(pins)
    .where(and(oneOf(pins.conversationId, idsOf(views)), not(oneOf(pins.messageId, listed))))
    .run();
  writeRows(db, pins, rows, { key: ["messageId"] });
}

function idsOf(views: ConversationView[]): string[] {
  return views.map(({ id }) => id);
}
