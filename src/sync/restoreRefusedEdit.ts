/*
 * Puts the newest saved version of a message back in place, takes it out of the history and brings
 * the search index into line, all in the caller's transaction.
 */
import { desc, eq } from "drizzle-orm";
import type { Transaction } from "../db/handle";
import { messageEdits, messages } from "../db/schema/chats";
import { ftsIndex, searchableText } from "../db/search";

/** For a refused "message.edit": the earlier version comes back, if this phone has one. */
export function restoreRefusedEdit(tx: Transaction, messageId: string) {
  const isEdited = eq(messageEdits.messageId, messageId);
  const version = tx.select().from(messageEdits).where(isEdited).orderBy(desc(messageEdits.id)).get();
  if (!version) return;
  const { id, content, editedAt, encrypted } = version;
  // Once used it has to go, or a second refusal would restore the same version again.
  tx.delete(messageEdits).where(eq(messageEdits.id, id)).run();
  const message = tx
    .update(messages)
    .set({ content, editedAt, encrypted })
    .where(eq(messages.id, messageId))
    .returning()
    .get();
  // Nothing is indexed if the message itself is gone.
  if (message) ftsIndex(tx, new Map([[messageId, searchableText(message.kind, content)]]));
}
