import { desc, eq } from "drizzle-orm";
import type { Transaction } from "../../db/handle";
import { messageEdits, messages } from "../../db/schema/chats";
import { ftsIndex, searchableText } from "../../db/search";
import { waitingEdits } from "../incoming/applyEdits";
import { sameContent } from "../incoming/editHistory";

/** For a refused "message.edit": the earlier version comes back, if this phone has one. */
export function restoreRefusedEdit(tx: Transaction, messageId: string, refused: unknown) {
  const isEdited = eq(messageEdits.messageId, messageId);
  const versions = tx.select().from(messageEdits).where(isEdited).orderBy(desc(messageEdits.id)).all();
  // The words of a later edit stay as long as that one waits. Should it be refused too, these must not come back.
  const isOvertaken = waitingEdits(tx, messageId).length > 0;
  const version = isOvertaken ? versions.find((one) => sameContent(one.content, refused)) : versions[0];
  if (!version) return;
  const { id, content, editedAt, encrypted } = version;
  tx.delete(messageEdits).where(eq(messageEdits.id, id)).run();
  if (isOvertaken) return;
  const message = tx
    .update(messages)
    .set({ content, editedAt, encrypted })
    .where(eq(messages.id, messageId))
    .returning()
    .get();
  if (message) ftsIndex(tx, new Map([[messageId, searchableText(message.kind, content)]]));
}
