import { and, eq, isNotNull, isNull } from "drizzle-orm";
import { hasNewerReaders } from "../crypto/keyRights";
import { isSealed } from "../crypto/sealedChats";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { messages } from "../db/schema/chats";
import { uuidv7 } from "../model/ids";
import type { MessageView } from "../model/views";
import type { SyncAccount } from "./account";
import { messagesWithOwnEdit } from "./applyEdits";
import { canStillEdit, sameContent } from "./editHistory";
import { enqueueOp } from "./enqueueOp";
import { isReadable } from "./mergeMessage";
import { writtenAt } from "./outboxChecks";
import { msOrNull } from "./times";

type Message = typeof messages.$inferSelect;

/**
 * A service that went back has own messages as they read before they were corrected, and everybody would read that
 * again. These corrections go once more. `told` is a page of history that is not stored yet.
 */
export function correctAgain(db: AppDatabase, told: MessageView[], account: SyncAccount) {
  const isCorrected = and(
    oneOf(
      messages.id,
      told.map(({ id }) => id),
    ),
    eq(messages.senderId, account.meId),
    isNotNull(messages.editedAt),
    isNull(messages.deletedAt),
    eq(messages.hiddenLocally, false),
  );
  const corrected = db.select().from(messages).where(isCorrected).all();
  if (corrected.length === 0) return;
  const views = new Map(told.map((message) => [message.id, message]));
  const waiting = messagesWithOwnEdit(db);
  for (const message of corrected) {
    const { id, conversationId, content, serverTs } = message;
    if (waiting.has(id) || !isReadable(message)) continue;
    if (!isOutdated(db, views.get(id)!, message, account) || !mayGoAgain(db, message, account)) continue;
    const payload = { messageId: id, content, wasLost: true };
    const queued = { id: uuidv7(account.now()), conversationId, op: "message.edit" as const, payload };
    enqueueOp(db, { ...queued, now: writtenAt(id, serverTs), isLate: true });
    account.hasQueued = true;
  }
}

function isOutdated(db: AppDatabase, told: MessageView, stored: Message, { e2ee }: SyncAccount): boolean {
  const isSame = told.conversationId === stored.conversationId && told.kind === stored.kind;
  if (!isSame || told.deletedAt || (msOrNull(told.editedAt) ?? 0) >= stored.editedAt!) return false;
  const { undecryptable, content } = e2ee.openContent(db, told);
  return !undecryptable && !sameContent(content, stored.content);
}

/**
 * Not when it would now open for somebody who couldn't read it before, nor when anybody could have written it in this
 * person's name.
 */
function mayGoAgain(
  db: AppDatabase,
  { id, conversationId, serverTs, editedAt, encrypted }: Message,
  { meId, now }: SyncAccount,
): boolean {
  return (
    // When it was corrected is the service's word, and could be any time.
    canStillEdit({ serverTs, clientTs: editedAt! }, now()) &&
    (encrypted || !isSealed(db, conversationId)) &&
    !hasNewerReaders(db, conversationId, meId, writtenAt(id, serverTs))
  );
}
