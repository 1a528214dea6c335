import { and, eq, isNotNull, isNull } from "drizzle-orm";
import { hasNewerReaders } from "../../crypto/keyRights";
import { isSealed } from "../../crypto/sealedChats";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { messages } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { ftsIndex, searchableText } from "../../db/search";
import { uuidv7 } from "../../model/ids";
import type { MessageView } from "../../model/views";
import type { SyncAccount } from "../account";
import { enqueueOp } from "../enqueueOp";
import { isEditOf, messagesWithOwnEdit } from "../incoming/applyEdits";
import { canStillEdit, keepVersion, sameContent } from "../incoming/editHistory";
import { isReadable } from "../incoming/mergeMessage";
import { writtenAt } from "../outgoing/outboxChecks";
import { msOrNull } from "../times";

type Message = typeof messages.$inferSelect;

/**
 * A service that went back has own messages as they read before they were corrected, and everybody would read that
 * again. So they are corrected once more, after `write` has stored the page of history that is `told`.
 */
export function keepCorrections(
  db: AppDatabase,
  told: MessageView[],
  account: SyncAccount,
  write: () => void,
) {
  const corrected = lostCorrections(db, told, account);
  write();
  for (const { id, content } of corrected) {
    const isMessage = eq(messages.id, id);
    const message = db.select().from(messages).where(isMessage).get()!;
    const { conversationId, kind } = message;
    const now = account.now();
    if (!sameContent(message.content, content)) {
      keepVersion(db, message); // it comes back when the service refuses
      // Also where the phone's clock was put back.
      const editedAt = Math.max(now, (message.editedAt ?? 0) + 1);
      db.update(messages).set({ content, editedAt }).where(isMessage).run();
      ftsIndex(db, new Map([[id, searchableText(kind, content)]]));
    }
    db.delete(outbox).where(isEditOf(id)).run(); // since an earlier loss
    const payload = { messageId: id, content, wasLost: true };
    const queued = { id: uuidv7(now), conversationId, op: "message.edit" as const, payload };
    enqueueOp(db, { ...queued, now: writtenAt(message), isLate: true });
    account.hasQueued = true;
  }
}

function lostCorrections(db: AppDatabase, told: MessageView[], account: SyncAccount): Message[] {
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
  if (corrected.length === 0) return [];
  const views = new Map(told.map((message) => [message.id, message]));
  const waiting = messagesWithOwnEdit(db);
  return corrected.filter(
    (message) =>
      !waiting.has(message.id) &&
      isReadable(message) &&
      isOutdated(db, views.get(message.id)!, message, account) &&
      mayGoAgain(db, message, account),
  );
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
function mayGoAgain(db: AppDatabase, message: Message, { meId, now }: SyncAccount): boolean {
  const { conversationId, serverTs, editedAt, encrypted } = message;
  return (
    // When it was corrected is the service's word, and could be any time.
    canStillEdit({ serverTs, clientTs: editedAt! }, now()) &&
    (encrypted || !isSealed(db, conversationId)) &&
    !hasNewerReaders(db, conversationId, meId, writtenAt(message))
  );
}
