import { and, eq, gt, isNull, notInArray } from "drizzle-orm";
import type { Transaction } from "../db/handle";
import { messages } from "../db/schema/chats";
import { outbox } from "../db/schema/queues";
import type { SyncAccount } from "./account";
import { isEditOf } from "./applyEdits";
import { enqueueSend } from "./enqueueSend";

/**
 * The own messages after this number, which the service has lost: who was away never got them. One that has come to
 * it again from another phone of the account is known there by its id.
 */
export function sendAgain(tx: Transaction, conversationId: string, afterSeq: number, account: SyncAccount) {
  const lost = tx
    .update(messages)
    .set({ status: "pending", seq: null })
    .where(
      and(
        eq(messages.conversationId, conversationId),
        gt(messages.seq, afterSeq),
        eq(messages.senderId, account.meId),
        isNull(messages.deletedAt),
        eq(messages.hiddenLocally, false),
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
    enqueueSend(tx, message, { isLate: true });
  }
  account.hasQueued ||= lost.length > 0;
}
