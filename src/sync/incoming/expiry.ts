import { and, eq, lte, not, sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import { mediaOf } from "../../db/contentMedia";
import type { AppDatabase } from "../../db/handle";
import { conversations, messageEdits, messages, reactions } from "../../db/schema/chats";
import { sealedReactions } from "../../db/schema/encryption";
import { ftsIndex } from "../../db/search";
import type { OpaqueContent } from "../../model/content";
import type { MessageView } from "../../model/views";
import type { ClearedMessages, SyncAccount } from "../account";

// Rows stay, hidden and empty: sequence numbers and cursors count on them.

export const LOCAL_EXPIRY_TICK_MS = 10_000;

/**
 * Stands for the time of a deletion. A message may have disappeared here early, by a wrong clock or an old timer: that
 * must never count as a deletion for everybody.
 */
export const DISAPPEARED = 0;

/**
 * Notices that somebody got the recent past. Nothing else tells of it, so they go only when the person here clears the
 * chat: the service could say so for another phone of the account.
 */
export const TELLS_OF_SHARED_PAST = sql`(${messages.kind} = 'system' and ${messages.content} ->> '$.history' is not null)`;

const EMPTIED = { hiddenLocally: true, content: {}, transcript: null, editedAt: null };

/** Messages up to this number are cleared. */
export function clearedSeqOf(db: AppDatabase, conversationId: string): number {
  const chat = db
    .select({ clearedSeq: conversations.clearedSeq })
    .from(conversations)
    .where(eq(conversations.id, conversationId))
    .get();
  return chat?.clearedSeq ?? 0;
}

export function wipeCleared(db: AppDatabase, conversationId: string, upToSeq: number, account: SyncAccount) {
  const isCleared = and(
    eq(messages.conversationId, conversationId),
    lte(messages.seq, upToSeq),
    not(TELLS_OF_SHARED_PAST),
  );
  const shown = db.transaction((tx) => {
    const all = tx
      .select({ id: messages.id, content: messages.content, isHidden: messages.hiddenLocally })
      .from(messages)
      .where(isCleared)
      .all();
    const allIds = all.map(({ id }) => id);
    tx.delete(reactions).where(oneOf(reactions.messageId, allIds)).run();
    tx.delete(sealedReactions).where(oneOf(sealedReactions.messageId, allIds)).run();
    tx.delete(messageEdits).where(oneOf(messageEdits.messageId, allIds)).run();

    const visible = all.filter(({ isHidden }) => !isHidden);
    const ids = visible.map(({ id }) => id);
    ftsIndex(tx, new Map(ids.map((id) => [id, null])));
    tx.update(messages)
      .set({ ...EMPTIED, starredAt: null })
      .where(oneOf(messages.id, ids))
      .run();

    tx.update(conversations)
      .set({
        clearedSeq: sql`max(${conversations.clearedSeq}, ${upToSeq})`,
        // Whatever is older would only be cleared messages.
        historyComplete: sql`${conversations.historyComplete} or coalesce(${conversations.oldestSeq} <= ${upToSeq + 1}, 0)`,
      })
      .where(eq(conversations.id, conversationId))
      .run();
    return visible;
  });
  const { ids, files } = account.cleared;
  account.cleared = {
    ids: ids.concat(shown.map(({ id }) => id)),
    files: files.concat(shown.flatMap(({ content }) => mediaOf(content))),
  };
}

/** Another phone cleared the chat before this one heard that its messages had arrived: they had no numbers yet. */
export function clearOwn(
  db: AppDatabase,
  conversationId: string,
  arrived: Pick<MessageView, "id" | "seq">[],
  account: SyncAccount,
) {
  const clearedSeq = clearedSeqOf(db, conversationId);
  const cleared = arrived.filter(({ seq }) => seq <= clearedSeq);
  if (cleared.length === 0) return;
  for (const { id, seq } of cleared) db.update(messages).set({ seq }).where(eq(messages.id, id)).run();
  wipeCleared(db, conversationId, clearedSeq, account);
}

/** What was cleared since the last call. */
export function takeCleared(account: SyncAccount): ClearedMessages {
  const { cleared } = account;
  account.cleared = { ids: [], files: [] };
  return cleared;
}

/** Gives the ids of the messages that it hid, and their contents to `onContent` before they are gone. */
export function sweepExpiredLocally(
  db: AppDatabase,
  now = Date.now(),
  onContent: (content: OpaqueContent) => void = () => {},
): string[] {
  const expired = db
    .select({ id: messages.id, content: messages.content })
    .from(messages)
    .where(and(lte(messages.expiresAt, now), eq(messages.hiddenLocally, false), eq(messages.status, "sent")))
    .all();
  if (expired.length === 0) return [];
  for (const { content } of expired) onContent(content);

  const ids = expired.map(({ id }) => id);
  db.transaction((tx) => {
    ftsIndex(tx, new Map(ids.map((id) => [id, null])));
    tx.update(messages)
      .set({ ...EMPTIED, deletedAt: sql`coalesce(${messages.deletedAt}, ${DISAPPEARED})` })
      .where(oneOf(messages.id, ids))
      .run();
    tx.delete(reactions).where(oneOf(reactions.messageId, ids)).run();
  });
  return ids;
}
