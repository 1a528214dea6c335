import { and, eq } from "drizzle-orm";
import { inBatches } from "../../db/batches";
import type { AppDatabase, Transaction } from "../../db/handle";
import { messageEdits, messages, reactions } from "../../db/schema/chats";
import { sealedReactions } from "../../db/schema/encryption";
import { ftsIndex, searchableText } from "../../db/search";

type Message = typeof messages.$inferSelect;

/** All that goes when a message is deleted here, in case the service refuses: nothing else could bring it back. */
interface DeletedMessage {
  content: Message["content"];
  transcript: string | null;
  editedAt: number | null;
  encrypted: boolean;
  reactions: (typeof reactions.$inferSelect)[];
  sealedReactions: (typeof sealedReactions.$inferSelect)[];
  versions: (typeof messageEdits.$inferSelect)[];
}

/** For the payload of the queued deletion. Read it before the message is emptied. */
export function beforeDeletion(
  db: AppDatabase,
  { id, content, transcript, editedAt, encrypted }: Message,
): DeletedMessage {
  return {
    ...{ content, transcript, editedAt, encrypted },
    reactions: db.select().from(reactions).where(eq(reactions.messageId, id)).all(),
    sealedReactions: db.select().from(sealedReactions).where(eq(sealedReactions.messageId, id)).all(),
    versions: db.select().from(messageEdits).where(eq(messageEdits.messageId, id)).all(),
  };
}

/**
 * Takes the payload of a refused "message.delete". False when there is nothing to undo: it holds no message, or that
 * one was cleared or has disappeared meanwhile.
 */
export function undoDeletion(tx: Transaction, payload: Record<string, unknown>): boolean {
  const deleted = payload as { messageId: string } & Partial<DeletedMessage>;
  const { messageId, content, transcript, editedAt, encrypted } = deleted;
  if (!content) return false;
  const restored = tx
    .update(messages)
    .set({ deletedAt: null, content, transcript, editedAt, encrypted })
    .where(and(eq(messages.id, messageId), eq(messages.hiddenLocally, false)))
    .returning()
    .get();
  if (!restored) return false;
  ftsIndex(tx, new Map([[messageId, searchableText(restored.kind, content)]]));
  inBatches(deleted.reactions ?? [], (rows) => {
    tx.insert(reactions).values(rows).onConflictDoNothing().run();
  });
  inBatches(deleted.sealedReactions ?? [], (rows) => {
    tx.insert(sealedReactions).values(rows).onConflictDoNothing().run();
  });
  inBatches(deleted.versions ?? [], (rows) => {
    tx.insert(messageEdits).values(rows).onConflictDoNothing().run();
  });
  return true;
}
