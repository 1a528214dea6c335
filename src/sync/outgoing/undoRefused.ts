import { and, eq, isNull, sql } from "drizzle-orm";
import { undoReaction } from "../../crypto/sealedReactions";
import type { Transaction } from "../../db/handle";
import { messages, pins, reactions } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { isEditOf } from "../incoming/applyEdits";
import { markFailed } from "./enqueueSend";
import { restoreRefusedEdit } from "./restoreRefusedEdit";
import { undoDeletion } from "./undoDeletion";

/** Takes back here what the service refused for good. True when the person should hear of it. */
export function undoRefused(
  tx: Transaction,
  { op, payload, createdAt }: typeof outbox.$inferSelect,
  meId: string,
  forbidden: boolean,
): boolean {
  const messageId = String(payload.messageId);
  switch (op) {
    case "message.send": {
      const id = String(payload.id);
      // The next try takes the message as it reads now. Refused, its edits would bring back the first wording.
      if (markFailed(tx, id)) tx.delete(outbox).where(isEditOf(id)).run();
      return false;
    }
    case "message.edit":
      restoreRefusedEdit(tx, messageId, payload.content);
      return isShown(tx, messageId);
    case "message.pin":
      if (payload.pinned === true) tx.delete(pins).where(eq(pins.messageId, messageId)).run();
      return false;
    case "message.delete":
      if (forbidden) return undoDeletion(tx, payload);
      hideUnsent(tx, messageId);
      return false;
    case "reaction.set":
      undoReaction(tx, messageId, meId, String(payload.emoji));
      return !dropRemoval(tx, messageId, String(payload.emoji)) && isShown(tx, messageId);
    case "reaction.unset":
      // Who has left the chat takes nothing back there.
      if (forbidden && isShown(tx, messageId)) {
        const reaction = { messageId, userId: meId, emoji: String(payload.emoji), createdAt };
        tx.insert(reactions).values(reaction).onConflictDoNothing().run();
      }
      return false;
    default:
      return false;
  }
}

/**
 * The service never took the reaction, and with its sealed ids gone the removal would name it in the clear. True when
 * one was queued: then nobody misses the reaction.
 */
function dropRemoval(tx: Transaction, messageId: string, emoji: string): boolean {
  const removal = tx
    .select({ id: outbox.id })
    .from(outbox)
    .where(
      and(
        eq(outbox.op, "reaction.unset"),
        sql`${outbox.payload} ->> '$.messageId' = ${messageId}`,
        sql`${outbox.payload} ->> '$.emoji' = ${emoji}`,
      ),
    )
    .orderBy(outbox.createdAt, sql`rowid`)
    .get();
  if (removal) tx.delete(outbox).where(eq(outbox.id, removal.id)).run();
  return removal !== undefined;
}

/**
 * Deleted before the service had it: nobody else ever saw it. Without a number it has no place among the others, and
 * the note about it would stand below everything written later.
 */
function hideUnsent(tx: Transaction, messageId: string) {
  const isUnsent = and(eq(messages.id, messageId), isNull(messages.seq));
  tx.update(messages).set({ hiddenLocally: true }).where(isUnsent).run();
}

function isShown(tx: Transaction, messageId: string): boolean {
  const isMessage = and(
    eq(messages.id, messageId),
    isNull(messages.deletedAt),
    eq(messages.hiddenLocally, false),
  );
  return tx.select({ id: messages.id }).from(messages).where(isMessage).get() !== undefined;
}
