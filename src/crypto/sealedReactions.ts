import { and, eq, isNull, sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { reactions } from "../db/schema/chats";
import { sealedReactions } from "../db/schema/encryption";
import { outbox } from "../db/schema/queues";
import type { MessageContext } from "./senderKeys";

// Screens read the plain `reactions` alone. An opened sealed reaction is shown by a row there, and several sealed
// ones may stand behind the same row.

export type SealedReactionRow = typeof sealedReactions.$inferSelect;

/** A sealed reaction opens only under its own id and on the message it was made for. */
export function reactionContext(
  conversationId: string,
  reactionId: string,
  messageId: string,
  senderDeviceId: string,
): MessageContext {
  return { conversationId, messageId: reactionId, kind: `reaction:${messageId}`, senderDeviceId };
}

export function showSealedReaction(db: AppDatabase, reaction: typeof reactions.$inferInsert) {
  const { messageId, userId, emoji, createdAt } = reaction;
  db.insert(reactions)
    .values({ messageId, userId, emoji, createdAt })
    .onConflictDoUpdate({
      target: [reactions.messageId, reactions.userId, reactions.emoji],
      set: { createdAt },
    })
    .run();
}

/** Takes the reaction off the message, unless a sealed one still stands for it. */
export function hideReaction(db: AppDatabase, messageId: string, userId: string, emoji: string) {
  if (sealedIdsOf(db, messageId, userId, emoji).length > 0) return;
  db.delete(reactions)
    .where(and(eq(reactions.messageId, messageId), eq(reactions.userId, userId), eq(reactions.emoji, emoji)))
    .run();
}

export function sealedIdsOf(db: AppDatabase, messageId: string, userId: string, emoji: string): string[] {
  return db
    .select({ id: sealedReactions.id })
    .from(sealedReactions)
    .where(
      and(
        eq(sealedReactions.messageId, messageId),
        eq(sealedReactions.userId, userId),
        eq(sealedReactions.emoji, emoji),
      ),
    )
    .all()
    .map((reaction) => reaction.id);
}

/** What the outbox keeps of a reaction that was taken back. */
export interface QueuedRemoval {
  messageId: string;
  emoji: string;
  /**
   * Its sealed ones. Noted at once, for the message or the reaction may be gone when the removal leaves, and without
   * their ids it would name the emoji in the clear.
   */
  reactionIds?: string[];
}

export function removalOf(
  db: AppDatabase,
  messageId: string,
  userId: string,
  emoji: string,
): QueuedRemoval & Record<string, unknown> {
  const reactionIds = sealedIdsOf(db, messageId, userId, emoji);
  return { messageId, emoji, ...(reactionIds.length > 0 && { reactionIds }) };
}

/** For a reaction that was taken back before it was sealed: its removal waits behind it. */
export function noteForRemoval(db: AppDatabase, messageId: string, emoji: string, reactionId: string) {
  const { op, payload } = outbox;
  const isIts = sql`${payload} ->> '$.messageId' = ${messageId} and ${payload} ->> '$.emoji' = ${emoji}`;
  db.update(outbox)
    .set({ payload: sql`json_set(${payload}, '$.reactionIds', json_array(${reactionId}))` })
    .where(and(eq(op, "reaction.unset"), isIts))
    .run();
}

/** The service says that `userId` took a reaction back; it counts only for that user's own. */
export function dropSealedReaction(db: AppDatabase, reactionId: string, userId: string) {
  const isReaction = and(eq(sealedReactions.id, reactionId), eq(sealedReactions.userId, userId));
  const reaction = db.select().from(sealedReactions).where(isReaction).get();
  if (!reaction) return;
  db.delete(sealedReactions).where(isReaction).run();
  if (reaction.emoji !== null) hideReaction(db, reaction.messageId, userId, reaction.emoji);
}

/** For a reaction that the service refused for good, sealed or not: nobody else ever saw it. */
export function undoReaction(db: AppDatabase, messageId: string, userId: string, emoji: string) {
  for (const id of sealedIdsOf(db, messageId, userId, emoji)) dropSealedReaction(db, id, userId);
  hideReaction(db, messageId, userId, emoji);
}

/** Of one chat or of all. */
export function unopenedReactions(db: AppDatabase, conversationId?: string): SealedReactionRow[] {
  return db
    .select()
    .from(sealedReactions)
    .where(
      and(
        isNull(sealedReactions.emoji),
        conversationId === undefined ? undefined : eq(sealedReactions.conversationId, conversationId),
      ),
    )
    .all();
}
