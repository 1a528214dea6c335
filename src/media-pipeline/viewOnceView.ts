/*
 * Works out from the database how a view-once message stands for one account at a given moment,
 * joining the message row with its opens, its chat and the chat's members. It only reads: a file
 * that may no longer be opened is held back here even while the row still contains it, and
 * clearing is done elsewhere.
 */
import { and, asc, eq, ne, sql } from "drizzle-orm";
import { changesAt } from "../db/changeTimes";
import { attachmentsOf } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import { conversationMembers, conversations, messages, viewOnceOpens } from "../db/schema/chats";
import { messagesWith } from "./findAlbum";
import {
  isViewOnce,
  type ViewOnceState,
  viewOnceExpiresAt,
  viewOnceFileOf,
  viewOnceMediaOf,
} from "./viewOnce";

/** Null when there is no such message, or it is an ordinary one. */
export function viewOnceView(
  db: AppDatabase,
  messageId: string,
  meId: string,
  now = Date.now(),
): ViewOnceState | null {
  const message = db.select().from(messages).where(eq(messages.id, messageId)).get();
  if (!message || !isViewOnce(message.kind)) return null;

  const { conversationId, content, status } = message;
  // The client's time fills in for display and for counting recipients until the service has taken
  // the message. Expiry rests on the service time alone, so such a message does not expire.
  const sentAt = message.serverTs ?? message.clientTs;
  const expiresAt = viewOnceExpiresAt(message.serverTs);
  const isExpired = expiresAt !== null && expiresAt <= now;
  // Time alone will change this result, with no write to the database, so the moment is passed on
  // for a caller that uses `withChangeTime`.
  if (!isExpired) changesAt(expiresAt);

  const isMine = message.senderId === meId;
  const opens = opensOf(db, messageId);
  const isOpenedByMe = opens.some(({ userId }) => userId === meId);
  const isDeleted = message.deletedAt !== null;
  // Only a pending message of mine can have an upload waiting, and its id is given below only if
  // the attachment still has a local file.
  const upload = isMine && status === "pending" ? attachmentsOf(content)[0] : undefined;
  const canOpen = !isMine && !isOpenedByMe && !isExpired && !isDeleted;
  // `openedByMe` comes from the full list of opens, while `opens` leaves out the sender's, so that
  // a sender's own open is not counted against `recipients`.
  return {
    messageId,
    conversationId,
    media: viewOnceMediaOf(content),
    mine: isMine,
    status,
    sentAt,
    direct: !isGroup(db, conversationId),
    recipients: isMine
      ? viewOnceRecipients(db, conversationId, meId, sentAt).filter(({ shares }) => shares).length
      : 0,
    opens: opens.filter(({ userId }) => userId !== message.senderId),
    openedByMe: isOpenedByMe,
    expired: isExpired,
    uploadId: upload?.localUri ? upload.blobId : null,
    file: canOpen ? viewOnceFileOf(content) : null,
    deleted: isDeleted,
  };
}

/** The others who were in the chat then; `shares` when they let others know what they have read. */
export function viewOnceRecipients(db: AppDatabase, conversationId: string, meId: string, sentAt: number) {
  // Both ends are included: for a message sent at 1000, who joined or left at exactly 1000 counts.
  // A null `leftAt` makes the comparison null, which `coalesce` turns into true for those still
  // there.
  const { userId, joinedAt, leftAt, readSeq } = conversationMembers;
  return db
    .select({ userId, readSeq })
    .from(conversationMembers)
    .where(
      and(
        eq(conversationMembers.conversationId, conversationId),
        ne(userId, meId),
        sql`${joinedAt} <= ${sentAt} and coalesce(${leftAt} >= ${sentAt}, true)`,
      ),
    )
    .all()
    .map((member) => ({ userId: member.userId, shares: member.readSeq !== null }));
}

/** The view-once message that holds this file: it opens in a viewer of its own. */
export function viewOnceMessageFor(db: AppDatabase, blobId: string): string | null {
  // A cleared message has no attachments any more, so its former blob id leads to null.
  const found = messagesWith(db, blobId).find(
    ({ kind, content }) => isViewOnce(kind) && attachmentsOf(content).some((file) => file.blobId === blobId),
  );
  return found?.id ?? null;
}

function opensOf(db: AppDatabase, messageId: string) {
  const { userId, openedAt } = viewOnceOpens;
  return db
    .select({ userId, openedAt })
    .from(viewOnceOpens)
    .where(eq(viewOnceOpens.messageId, messageId))
    .orderBy(asc(openedAt))
    .all();
}

function isGroup(db: AppDatabase, conversationId: string) {
  const chat = db
    .select({ kind: conversations.kind })
    .from(conversations)
    .where(eq(conversations.id, conversationId))
    .get();
  // A chat without a row counts as no group, so the view calls it direct and one open is enough
  // for "Opened".
  return chat?.kind === "group";
}
