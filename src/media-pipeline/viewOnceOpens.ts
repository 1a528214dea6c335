import { and, asc, eq, isNull, sql } from "drizzle-orm";
import { type MediaRef, mediaOf } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import { messages, viewOnceOpens } from "../db/schema/chats";
import type { ConversationEvent } from "../model/events";
import { clearedViewOnce, isClearedViewOnce, isViewOnce, viewOnceExpiresAt } from "./viewOnce";
import { isShowing } from "./viewOnceViewers";

type OpenedEvent = Pick<
  Extract<ConversationEvent, { type: "message.opened" }>,
  "messageId" | "userId" | "createdAt"
>;

/** From here on the media is gone once its viewer closes. The service is still to be told. */
export function recordOwnOpen(db: AppDatabase, messageId: string, meId: string, now = Date.now()) {
  db.insert(viewOnceOpens)
    .values({ messageId, userId: meId, openedAt: now, reported: false })
    .onConflictDoNothing()
    .run();
}

/** What the service knows of who opened a message. */
export function storeOpens(
  db: AppDatabase,
  messageId: string,
  opens: readonly { userId: string; openedAt: number }[],
) {
  if (opens.length === 0) return;
  db.insert(viewOnceOpens)
    .values(opens.map(({ userId, openedAt }) => ({ messageId, userId, openedAt })))
    .onConflictDoNothing()
    .run();
}

export function unreportedOpens(db: AppDatabase, meId: string) {
  const { messageId, userId, reported, openedAt } = viewOnceOpens;
  return db
    .select({ messageId, conversationId: messages.conversationId })
    .from(viewOnceOpens)
    .innerJoin(messages, eq(messages.id, messageId))
    .where(and(eq(userId, meId), eq(reported, false)))
    .orderBy(asc(openedAt))
    .all();
}

export function markReported(db: AppDatabase, messageId: string, userId: string) {
  db.update(viewOnceOpens)
    .set({ reported: true })
    .where(and(eq(viewOnceOpens.messageId, messageId), eq(viewOnceOpens.userId, userId)))
    .run();
}

/** Somebody opened a view-once message, maybe this account on another device. */
export function applyViewOnceOpened(db: AppDatabase, event: OpenedEvent, meId: string, now = Date.now()) {
  const { messageId, userId, createdAt } = event;
  const openedAt = Date.parse(createdAt) || now;
  db.insert(viewOnceOpens)
    .values({ messageId, userId, openedAt })
    .onConflictDoUpdate({ target: [viewOnceOpens.messageId, viewOnceOpens.userId], set: { reported: true } })
    .run();
  if (userId === meId && !isShowing(messageId)) clearViewOnce(db, messageId);
}

/** Gives the files to forget: after this nothing leads to them any more. */
export function clearViewOnce(db: AppDatabase, messageId: string): MediaRef[] {
  const message = db
    .select({ kind: messages.kind, content: messages.content })
    .from(messages)
    .where(eq(messages.id, messageId))
    .get();
  if (!message || !isViewOnce(message.kind) || isClearedViewOnce(message.content)) return [];
  db.update(messages)
    .set({ content: { ...clearedViewOnce(message.content) } })
    .where(eq(messages.id, messageId))
    .run();
  return mediaOf(message.content);
}

/** Clears what was sent, seen or missed, and gives the files to forget. */
export function sweepViewOnce(db: AppDatabase, meId: string, now = Date.now()): MediaRef[] {
  const { id, senderId, status, serverTs, content } = messages;
  const isMyOpen = and(eq(viewOnceOpens.messageId, id), eq(viewOnceOpens.userId, meId));
  return (
    db
      .select({ id, senderId, status, serverTs, content, openedAt: viewOnceOpens.openedAt })
      .from(messages)
      .leftJoin(viewOnceOpens, isMyOpen)
      // The index of these few messages takes only the literal.
      .where(and(sql`${messages.kind} = 'viewonce'`, isNull(messages.deletedAt)))
      .all()
      .filter((message) => {
        if (isClearedViewOnce(message.content)) return false;
        // Until then the sender may have to try again.
        if (message.senderId === meId) return message.status === "sent";
        const expiresAt = viewOnceExpiresAt(message.serverTs);
        const isOver = message.openedAt !== null || (expiresAt !== null && expiresAt <= now);
        return isOver && !isShowing(message.id);
      })
      .flatMap((message) => clearViewOnce(db, message.id))
  );
}
