import { and, eq, gt, isNull, notInArray } from "drizzle-orm";
import type { Transaction } from "../db/handle";
import { messages } from "../db/schema/chats";
import { uuidv7 } from "../model/ids";
import type { SyncAccount } from "./account";
import { listEdits } from "./editHistory";
import { enqueueOp } from "./enqueueOp";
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
        // The service writes calls itself, and what may be seen once can't be sealed a second time.
        notInArray(messages.kind, ["system", "call", "viewonce"]),
      ),
    )
    .returning()
    .all();
  for (const message of lost) sendWithEdits(tx, message, account.now());
  account.hasQueued ||= lost.length > 0;
}

/**
 * Whoever has the message knows it by its first text. What was edited must say so, or they would keep that one. A
 * sealed message may have had a first text from the service, which must not be sealed in the person's name.
 */
function sendWithEdits(tx: Transaction, message: typeof messages.$inferSelect, now: number) {
  const { id: messageId, conversationId, content, encrypted } = message;
  const [first] = listEdits(tx, messageId);
  const firstText = first && !encrypted ? first.content : content;
  enqueueSend(tx, { ...message, content: firstText }, { isLate: true });
  if (!first) return;
  enqueueOp(tx, {
    id: uuidv7(now),
    conversationId,
    op: "message.edit",
    payload: { messageId, content },
    now,
  });
}
