import { and, eq, gt, ne, not, sql } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { conversationMembers, conversations, messages, pins, reactions } from "../db/schema/chats";
import { sealedReactions } from "../db/schema/encryption";
import { outbox } from "../db/schema/queues";
import { writeRows } from "../db/writeRows";
import type { ConversationEvent } from "../model/events";
import type { ConversationView } from "../model/views";
import type { SyncAccount } from "./account";
import { upsertMessages } from "./applyMessages";
import { replacePlans } from "./applyPlans";
import { wipeCleared } from "./expiry";
import { writeNotice } from "./notices";
import { msOr, msOrNull } from "./times";

export function applyConversationView(db: AppDatabase, view: ConversationView, account: SyncAccount) {
  applyConversationViews(db, [view], account);
}

export function applyConversationViews(db: AppDatabase, views: ConversationView[], account: SyncAccount) {
  const write = (tx: AppDatabase) => {
    const now = account.now();
    writeChats(tx, views, account.meId, now);
    applyMarks(tx, views, account);
    writeMembers(tx, views, now);
    writePins(tx, views, now);
    const plans = views.flatMap((view) => view.plans);
    replacePlans(tx, idsOf(views), plans);

    // It comes without its reactions, so it doesn't count for `oldestSeq`: the first page of history has it again.
    upsertMessages(
      tx,
      views.flatMap(({ lastMessage }) => lastMessage ?? []),
      account,
    );
  };
  account.heldChanges.restoredOnFailure(() => db.transaction(write));
}

/**
 * For when the service went back to an older state: whatever counts in event numbers must come down with it, or new
 * messages would be dropped as cleared and count as read.
 */
export function rollBack(db: AppDatabase, conversationId: string, lastSeq: number) {
  db.transaction((tx) => {
    const isChat = eq(conversations.id, conversationId);
    tx.update(conversations)
      .set({
        lastSeq,
        clearedSeq: sql`min(${conversations.clearedSeq}, ${lastSeq})`,
        myReadSeq: sql`min(${conversations.myReadSeq}, ${lastSeq})`,
      })
      .where(isChat)
      .run();
    tx.update(conversationMembers)
      .set({
        deliveredSeq: sql`min(${conversationMembers.deliveredSeq}, ${lastSeq})`,
        readSeq: sql`min(${conversationMembers.readSeq}, ${lastSeq})`,
      })
      .where(eq(conversationMembers.conversationId, conversationId))
      .run();
    // The next events get the same numbers, and with them the same ids for their notices.
    tx.delete(messages)
      .where(
        and(
          eq(messages.conversationId, conversationId),
          eq(messages.kind, "system"),
          gt(messages.seq, lastSeq),
        ),
      )
      .run();
    resetConversation(tx, conversationId);
  });
}

/** For the event that brought this account into a chat which wasn't stored yet: only its notice is missing. */
export function noteMemberAdded(db: AppDatabase, event: ConversationEvent) {
  if (event.type === "member.added") writeNotice(db, event);
}

/** Gives up on the events between the cursor and the newest. The history is to be paged in again. */
export function resetConversation(db: AppDatabase, conversationId: string) {
  db.transaction((tx) => {
    const ofOthers = tx
      .select({ id: messages.id })
      .from(messages)
      .where(ne(messages.conversationId, conversationId));
    // Also those whose message isn't stored yet: they come with it.
    tx.delete(reactions).where(sql`${reactions.messageId} not in ${ofOthers}`).run();
    // Those that the person has taken back keep their ids, by which the service is still to hear of it.
    const isTakenBack = sql`exists (
      select 1 from ${outbox} where ${outbox.op} = 'reaction.unset'
      and ${outbox.payload} ->> '$.messageId' = ${sealedReactions.messageId}
      and ${outbox.payload} ->> '$.emoji' = ${sealedReactions.emoji}
    )`;
    tx.delete(sealedReactions)
      .where(and(eq(sealedReactions.conversationId, conversationId), not(isTakenBack)))
      .run();
    tx.update(conversations)
      .set({ cursorSeq: sql`${conversations.lastSeq}`, oldestSeq: null, historyComplete: false })
      .where(eq(conversations.id, conversationId))
      .run();
  });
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
      mutedUntil: msOrNull(view.mutedUntil),
      pinnedAt: msOrNull(view.pinnedAt),
      archivedAt: msOrNull(view.archivedAt),
      favoriteAt: msOrNull(view.favoriteAt),
      left: !me || Boolean(me.leftAt),
      expireSeconds: view.expireSeconds ?? null,
      markedUnread: view.markedUnread ?? false,
      removedSeq: view.removedSeq ?? 0,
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

function writeMembers(db: AppDatabase, views: ConversationView[], now: number) {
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
      deliveredSeq: "max(delivered_seq, excluded.delivered_seq)",
      // Null, and so is the larger of the two, when the member stopped sharing it.
      readSeq: "max(excluded.read_seq, coalesce(read_seq, 0))",
    },
  });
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
