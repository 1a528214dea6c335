import { and, eq, isNotNull, lt } from "drizzle-orm";
import { hasNewerReaders } from "../../crypto/keyRights";
import { hasStrangersSince } from "../../crypto/readers";
import type { AppDatabase } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import type { outbox } from "../../db/schema/queues";
import { TransportError } from "../../foundation/transportError";
import type { ClientFrame } from "../../model/clientFrames";
import { uuidv7Time } from "../../model/ids";
import { isJsonObject } from "../../model/json";
import { isEncryptedContent } from "../../model/keys";
import { waitingEdits } from "../incoming/applyEdits";
import { listEdits, sameContent } from "../incoming/editHistory";
import { canStillReword } from "../polls";
import { sendPayload } from "./enqueueSend";

// What waits in the outbox was written a while ago. What must not go any more fails as if the service had refused it.

type OutboxRow = typeof outbox.$inferSelect;
type WordsFrame = Extract<ClientFrame, { type: "message.send" | "message.edit" }>;

/** A correction that the service had lost gives way to whatever was written since. */
export function isSuperseded(db: AppDatabase, { op, payload }: OutboxRow): boolean {
  if (op !== "message.edit" || payload.wasLost !== true) return false;
  const isMessage = eq(messages.id, String(payload.messageId));
  const message = db.select({ content: messages.content }).from(messages).where(isMessage).get();
  return !sameContent(message?.content, payload.content);
}

/** Before it is sealed. `now` is the service's time. */
export function assertInTime(db: AppDatabase, row: OutboxRow, now: number) {
  if (rewordsTooLate(db, row, now)) throw new TransportError("forbidden", "Too late to reword a poll");
}

/** As it would leave now: to whom, and in whose name. */
export function assertMayLeave(db: AppDatabase, row: OutboxRow, sealed: ClientFrame, meId: string) {
  if (sealed.type !== "message.send" && sealed.type !== "message.edit") return;
  if (sealsForeignWords(db, row, sealed))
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
 * When the service has gone back, the own messages and corrections that it lost go to it again. What had come from there
 * in the clear can be by anybody: it is not sealed in the person's name, unless the person tries again.
 */
function sealsForeignWords(db: AppDatabase, row: OutboxRow, frame: WordsFrame): boolean {
  const message = mayGoAgain(row, frame) && isEncryptedContent(frame.content) && sentBefore(db, frame);
  if (!message) return false;
  // By the rules for polls, an edited one can keep parts that came in the clear.
  const isMixed = message.kind === "poll" && message.editedAt !== null;
  // Since this was queued, the person's own words may have taken the place of those that the service had slipped in.
  const { content } = frame.type === "message.edit" ? message : sendPayload(message);
  return !message.encrypted || isMixed || !sameContent(row.payload.content, content);
}

/**
 * Whether words would now open for somebody who couldn't read them when they were written. The service could show
 * others in the chat for a moment, just when something goes, and have old words sealed anew by saying that it has lost
 * them. Then the person decides, by trying again. What was never there goes to all of whom an event tells that
 * they joined.
 */
function hasStrangers(db: AppDatabase, row: OutboxRow, frame: WordsFrame, meId: string): boolean {
  const { conversationId, createdAt } = row;
  const message = sentBefore(db, frame);
  if (!message || !mayGoAgain(row, frame)) {
    return isEncryptedContent(frame.content) && hasStrangersSince(db, conversationId, meId, createdAt);
  }
  return hasNewerReaders(db, conversationId, meId, writtenAt(message));
}

/** A message may have left before. Of corrections, only those do so again that the service has lost. */
function mayGoAgain({ payload }: OutboxRow, frame: WordsFrame): boolean {
  return frame.type === "message.send" || payload.wasLost === true;
}

/** The message that the words are of, if the service has ever had it, whatever time it named. */
function sentBefore(db: AppDatabase, frame: WordsFrame) {
  const messageId = frame.type === "message.send" ? frame.id : frame.messageId;
  const isMessage = and(eq(messages.id, messageId), isNotNull(messages.serverTs));
  return db.select().from(messages).where(isMessage).get();
}

/**
 * When a message was written, or before. Of a sealed one, the service could name any later time, but not change the id.
 * That tells the time of the phone's own clock.
 */
export function writtenAt({ id, serverTs, encrypted }: typeof messages.$inferSelect): number {
  if (!encrypted && serverTs !== null) return serverTs;
  return Math.min(timeOf(id), serverTs ?? Number.POSITIVE_INFINITY);
}

/** The ids of answers from notifications tell no time. These could be as old as any. */
function timeOf(messageId: string): number {
  return messageId[14] === "7" ? uuidv7Time(messageId) : 0;
}

/** Whether events are still to come that this phone has heard of, or of those up to `end`. */
export function isBehind(db: AppDatabase, conversationId: string, end?: number): boolean {
  const { id, cursorSeq, lastSeq } = conversations;
  const isMissing = and(eq(id, conversationId), lt(cursorSeq, end ?? lastSeq));
  return db.select({ id }).from(conversations).where(isMissing).get() !== undefined;
}
