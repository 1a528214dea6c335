import { eq } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { messages, viewOnceOpens } from "../db/schema/chats";
import type { ConversationEvent } from "../model/events";
import { type MediaRef, mediaOf } from "./contentMedia";
import { clearedViewOnce, isClearedViewOnce, isViewOnce } from "./viewOnce";
import { isShowing } from "./viewOnceViewers";

type OpenedEvent = Pick<
  Extract<ConversationEvent, { type: "message.opened" }>,
  "messageId" | "userId" | "createdAt"
>;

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
