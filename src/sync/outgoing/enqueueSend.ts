import { and, eq, isNull, sql } from "drizzle-orm";
import { attachmentsOf, previewOf, stripLocalFields } from "../../db/contentMedia";
import type { AppDatabase, Transaction } from "../../db/handle";
import { messages } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { uuidv7 } from "../../model/ids";
import { enqueueOp, type QueuedOp } from "../enqueueOp";

type UnsentMessage = Pick<
  typeof messages.$inferSelect,
  "id" | "conversationId" | "kind" | "content" | "replyToId" | "clientTs"
>;

/** Only once everything that the message names is on the service. `now` is for what the person sends once more. */
export function enqueueSend(
  tx: Transaction,
  message: UnsentMessage,
  place: Partial<Pick<QueuedOp, "isLate" | "now">> = {},
) {
  const { conversationId, kind, clientTs } = message;
  if (kind === "system" || kind === "call") return; // never written by a person
  const payload = sendPayload(message);
  enqueueOp(tx, {
    id: uuidv7(clientTs),
    ...{ conversationId, op: "message.send", payload, now: clientTs },
    ...place,
  });
}

/** Gives a send that waits already what the message holds now. False when there is none. */
export function updateSend(
  tx: Transaction,
  message: UnsentMessage,
  place: Partial<Pick<typeof outbox.$inferInsert, "nextAttemptAt">> = {},
): boolean {
  const { changes } = tx
    .update(outbox)
    .set({ payload: sendPayload(message), ...place })
    .where(isSendOf(message.id))
    .run();
  return changes > 0;
}

/**
 * Until now it stood at the end of its chat. There it stays, below what the person wrote before, and what comes later
 * goes below it. False for a message with a number: it had arrived, and only the answer got lost.
 */
export function markFailed(tx: Transaction, messageId: string): boolean {
  const isUnsent = and(eq(messages.id, messageId), isNull(messages.seq));
  const lastSeq = sql`(select last_seq from conversations where id = ${messages.conversationId})`;
  const { changes } = tx
    .update(messages)
    .set({ status: "failed", writtenAfter: lastSeq })
    .where(isUnsent)
    .run();
  return changes > 0;
}

export function sendPayload(message: UnsentMessage): Record<string, unknown> {
  const { id, conversationId, kind, replyToId, clientTs } = message;
  const attachments = attachmentsOf(message.content).map(stripLocalFields);
  const preview = previewOf(message.content);
  const image = preview?.image && stripLocalFields(preview.image);
  const content = {
    ...message.content,
    ...(attachments.length > 0 && { attachments }),
    ...(image && { preview: { ...preview, image } }),
  };

  const fileIds = [
    ...attachments.map(({ blobId }) => blobId),
    ...attachments.map(({ thumbBlobId }) => thumbBlobId),
    image?.blobId,
    image?.thumbBlobId,
  ];
  const attachmentIds = [...new Set(fileIds)].filter((fileId) => fileId !== undefined);
  return {
    ...{ id, conversationId, kind, content, replyToId },
    clientTs: new Date(clientTs).toISOString(),
    ...(attachmentIds.length > 0 && { attachmentIds }),
  };
}

export function hasQueuedSend(db: AppDatabase, messageId: string): boolean {
  return db.select({ id: outbox.id }).from(outbox).where(isSendOf(messageId)).get() !== undefined;
}

export function isSendOf(messageId: string) {
  return and(eq(outbox.op, "message.send"), sql`${outbox.payload} ->> 'id' = ${messageId}`);
}
