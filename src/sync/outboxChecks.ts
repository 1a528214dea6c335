import { and, eq, isNotNull, lt } from "drizzle-orm";
import { hasNewerReaders } from "../crypto/keyRights";
import { hasStrangersSince } from "../crypto/readers";
import type { AppDatabase } from "../db/handle";
import { conversations, messages } from "../db/schema/chats";
import type { outbox } from "../db/schema/queues";
import { TransportError } from "../foundation/transportError";
import type { ClientFrame } from "../model/clientFrames";
import { uuidv7Time } from "../model/ids";
import { isJsonObject } from "../model/json";
import { isEncryptedContent } from "../model/keys";
import { waitingEdits } from "./applyEdits";
import { listEdits } from "./editHistory";
import { canStillReword } from "./polls";

// What waits in the outbox was written a while ago. What must not go any more fails as if the service had refused it.

type OutboxRow = typeof outbox.$inferSelect;

/** Before it is sealed. `now` is the service's time. */
export function assertInTime(db: AppDatabase, row: OutboxRow, now: number) {
  if (rewordsTooLate(db, row, now)) throw new TransportError("forbidden", "Too late to reword a poll");
}

/** As it would leave now: to whom, and in whose name. */
export function assertMayLeave(db: AppDatabase, row: OutboxRow, sealed: ClientFrame, meId: string) {
  if (sealsForeignWords(db, sealed))
    throw new TransportError("forbidden", "Not known to be the person's own");
  if (hasStrangers(db, row, sealed, meId)) {
    // That they joined may still be on its way here.
    const code = isBehind(db, row.conversationId) ? "behind" : "forbidden";
    throw new TransportError(code, "Others would read it now");
  }
}

/**
 * A new question for a poll that was made in time, but waited too long for a connection. The other phones would keep
 * the old one.
 */
function rewordsTooLate(db: AppDatabase, { op, payload }: OutboxRow, now: number): boolean {
  if (op !== "message.edit" || !isJsonObject(payload.content)) return false;
  const messageId = String(payload.messageId);
  const message = db.select().from(messages).where(eq(messages.id, messageId)).get();
  if (message?.kind !== "poll" || canStillReword(message, now)) return false;
  // Each edit that waits has left the version before it.
  const known = listEdits(db, messageId).at(-waitingEdits(db, messageId).length);
  return known !== undefined && known.content.question !== payload.content.question;
}

/**
 * When the service has gone back, the own messages that it lost go to it again. One that had come from there in the
 * clear can be by anybody: it is not sealed in the person's name, unless the person tries again.
 */
function sealsForeignWords(db: AppDatabase, frame: ClientFrame): boolean {
  if (frame.type !== "message.send" || !isEncryptedContent(frame.content)) return false;
  const { id, encrypted, serverTs } = messages;
  const cameInTheClear = and(eq(id, frame.id), eq(encrypted, false), isNotNull(serverTs));
  return db.select({ id }).from(messages).where(cameInTheClear).get() !== undefined;
}

/**
 * Whether words would now open for somebody who couldn't read them when they were written. The service could show
 * others in the chat for a moment, just when something goes, and have old words sealed anew by saying that it has lost
 * them. Then the person decides, by trying again. What was never there goes to all of whom an event tells that
 * they joined.
 */
function hasStrangers(db: AppDatabase, row: OutboxRow, frame: ClientFrame, meId: string): boolean {
  if (frame.type !== "message.send" && frame.type !== "message.edit") return false;
  const { conversationId, createdAt } = row;
  const messageId = frame.type === "message.send" ? frame.id : frame.messageId;
  const { id, serverTs } = messages;
  const sentBefore = and(eq(id, messageId), isNotNull(serverTs));
  const message = db.select({ id, serverTs }).from(messages).where(sentBefore).get();
  // A correction as old as its message goes again, too.
  const goesAgain = frame.type === "message.send" || createdAt <= uuidv7Time(messageId);
  if (!message?.serverTs || !goesAgain) {
    return isEncryptedContent(frame.content) && hasStrangersSince(db, conversationId, meId, createdAt);
  }
  return hasNewerReaders(db, conversationId, meId, writtenAt(messageId, message.serverTs));
}

/** When a message was written, or before. The service could name any later time, but not change the id: it is sealed. */
export function writtenAt(messageId: string, serverTs: number | null): number {
  return Math.min(uuidv7Time(messageId), serverTs ?? Number.POSITIVE_INFINITY);
}

function isBehind(db: AppDatabase, conversationId: string): boolean {
  const { id, cursorSeq, lastSeq } = conversations;
  const isMissing = and(eq(id, conversationId), lt(cursorSeq, lastSeq));
  return db.select({ id }).from(conversations).where(isMissing).get() !== undefined;
}
