import { and, eq, max } from "drizzle-orm";
import { timeInChat } from "../crypto/readers";
import type { AppDatabase, Transaction } from "../db/handle";
import { type OutboxOp, outbox } from "../db/schema/queues";

export interface QueuedOp {
  /** A new id; the service answers under it. */
  id: string;
  conversationId: string;
  op: OutboxOp;
  payload: Record<string, unknown>;
  /** When it was done, which decides the order in the chat. */
  now: number;
  /** It was done before some of what waits already. */
  isLate?: boolean;
}

/** Belongs into the transaction that makes the change itself. The caller starts a drain after it. */
export function enqueueOp(db: AppDatabase | Transaction, queued: QueuedOp) {
  const { now, isLate = false, ...op } = queued;
  db.transaction((tx) => {
    const isOfChat = eq(outbox.conversationId, op.conversationId);
    // The latest mark says all that earlier ones did.
    if (op.op === "read") {
      tx.delete(outbox)
        .where(and(isOfChat, eq(outbox.op, "read")))
        .run();
    }
    // A phone's clock can be put back. An older edit must not become the last one by that, nor a text seem to be from
    // before somebody came.
    const newest = tx
      .select({ at: max(outbox.createdAt) })
      .from(outbox)
      .where(isOfChat)
      .get();
    const createdAt = isLate ? now : Math.max(timeInChat(tx, op.conversationId, now), newest?.at ?? 0);
    tx.insert(outbox)
      .values({ ...op, createdAt })
      .run();
  });
}
