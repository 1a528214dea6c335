import { hasNewerReaders } from "../crypto/keyRights";
import type { OpenedContent } from "../crypto/opening";
import { isSealed } from "../crypto/sealedChats";
import type { AppDatabase } from "../db/handle";
import { uuidv7 } from "../model/ids";
import type { MessageView } from "../model/views";
import type { SyncAccount } from "./account";
import { canStillEdit, listEdits, sameContent } from "./editHistory";
import { enqueueOp } from "./enqueueOp";
import { isReadable, type MessageCopy } from "./mergeMessage";
import { writtenAt } from "./outboxChecks";
import { msOrNull } from "./times";

/**
 * A service that went back has an own message as it read before it was corrected, and everybody would read that again.
 * True when the correction goes once more. It doesn't when it would now open for somebody who couldn't read it before,
 * nor when anybody could have written it in this person's name.
 */
export function editAgain(
  db: AppDatabase,
  message: MessageView,
  opened: OpenedContent,
  stored: MessageCopy,
  { meId, now }: SyncAccount,
): boolean {
  const { id, conversationId } = message;
  const { content, editedAt, deletedAt, encrypted, serverTs } = stored;
  if (message.senderId !== meId || editedAt === null || deletedAt !== null || !isReadable(stored))
    return false;
  const toldAt = msOrNull(message.editedAt);
  if (toldAt === editedAt || opened.undecryptable || sameContent(opened.content, content)) return false;
  const isReplaced = listEdits(db, id).some((version) => version.editedAt === toldAt);
  // When it was corrected is the service's word, and could be any time.
  const at = writtenAt(id, serverTs);
  const mayGo =
    canStillEdit({ serverTs, clientTs: editedAt }, now()) &&
    (encrypted || !isSealed(db, conversationId)) &&
    !hasNewerReaders(db, conversationId, meId, at);
  if (!isReplaced || !mayGo) return false;
  const payload = { messageId: id, content, wasLost: true };
  const queued = { id: uuidv7(now()), conversationId, op: "message.edit" as const, payload };
  enqueueOp(db, { ...queued, now: at, isLate: true });
  return true;
}
