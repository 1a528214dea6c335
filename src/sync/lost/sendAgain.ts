import { and, eq, gt, inArray, isNull, notInArray, or, type SQL, sql } from "drizzle-orm";
import type { Transaction } from "../../db/handle";
import { messages, reactions } from "../../db/schema/chats";
import { sealedReactions } from "../../db/schema/encryption";
import { outbox } from "../../db/schema/queues";
import type { SyncAccount } from "../account";
import { isEditOf } from "../incoming/applyEdits";
import { needsNoFiles, withoutPicture } from "../incoming/placeholders";
import { enqueueSend } from "../outgoing/enqueueSend";

/**
 * Of these messages, which the service has lost, the person's own: who was away never got them. One that has come to
 * it again from another phone of the account is known there by its id.
 */
export function sendAgain(tx: Transaction, isLost: SQL | undefined, account: SyncAccount) {
  // Whoever still has such a message may send it again, but then it comes without them.
  const lostIds = tx.select({ id: messages.id }).from(messages).where(isLost);
  tx.delete(reactions).where(inArray(reactions.messageId, lostIds)).run();
  tx.delete(sealedReactions).where(inArray(sealedReactions.messageId, lostIds)).run();
  // A timer that was set since is lost as well, and one that was ended since is back. What was to disappear doesn't go
  // by itself to stay for good, nor what was to stay to disappear from all phones.
  const hasOtherEnd = sql`(${messages.expiresAt} is not null) = (${messages.conversationId} in (
    select id from conversations where expire_seconds is null))`;
  const lost = tx
    .update(messages)
    .set({ status: sql`iif(${hasOtherEnd}, 'failed', 'pending')`, seq: null, writtenAfter: sql`seq - 1` })
    .where(
      and(
        isLost,
        eq(messages.senderId, account.meId),
        isNull(messages.deletedAt),
        eq(messages.hiddenLocally, false),
        or(isNull(messages.expiresAt), gt(messages.expiresAt, account.now())),
        eq(messages.undecryptable, false),
        // The service writes calls itself, and what may be seen once can't be sealed a second time.
        notInArray(messages.kind, ["system", "call", "viewonce"]),
      ),
    )
    .returning()
    .all();
  for (const message of lost) {
    // It goes as it reads now. By itself, an edit of what the service doesn't have would be refused and undone.
    tx.delete(outbox).where(isEditOf(message.id)).run();
    // The picture of a link came just before its text, so it is lost as well.
    const content = withoutPicture(message.content);
    if (needsNoFiles(message.content)) {
      tx.update(messages).set({ content }).where(eq(messages.id, message.id)).run();
    }
    if (message.status === "pending") enqueueSend(tx, { ...message, content }, { isLate: true });
  }
  account.hasQueued ||= lost.length > 0;
}
