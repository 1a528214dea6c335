import { and, eq } from "drizzle-orm";
import type { AppDatabase, Transaction } from "../db/handle";
import { type OutboxOp, outbox } from "../db/schema/queues";

export interface QueuedOp {
  /** A new id; the service answers under it. */
  id: string;
  conversationId: string;
  op: OutboxOp;
  payload: Record<string, unknown>;
  /** Decides the order in the chat. A message goes by its own time, however late its files were uploaded. */
  now: number;
}

/** Belongs into the transaction that makes the change itself. The caller starts a drain after it. */
export function enqueueOp(db: AppDatabase | Transaction, { now, ...op }: QueuedOp) {
  db.transaction((tx) => {
    // The latest mark says all that earlier ones did.
    if (op.op === "read") {
      tx.delete(outbox)
        .where(and(eq(outbox.conversationId, op.conversationId), eq(outbox.op, "read")))
        .run();
    }
    tx.insert(outbox)
      .values({ ...op, createdAt: now })
      .run();
  });
}
