import { and, eq, lte } from "drizzle-orm";
import { db } from "../db/connection";
import { newestSeq } from "../db/messageQueries";
import { messages } from "../db/schema/chats";
import { api } from "../foundation/endpoints";
import { useDraftStore } from "../sync/drafts";
import { maybeEngine } from "../sync/engineInUse";
import { clearedSeqOf } from "../sync/expiry";
import { storeChat } from "../sync/storeChat";

/**
 * Empties the chat on all devices of the user; with `remove` it also leaves the lists until a new message comes. What
 * only this phone knows of goes along: the draft, and messages that could not be sent.
 */
export async function clearChat(conversationId: string, meId: string, remove = false) {
  const askedAt = Date.now();
  const draft = draftOf(conversationId);
  const upToSeq = Math.max(newestSeq(db, conversationId), clearedSeqOf(db, conversationId));
  storeChat(await api.conversations.clear(conversationId, upToSeq, remove), meId);

  const engine = maybeEngine();
  if (engine?.meId !== meId) return;
  for (const messageId of failedBefore(askedAt, conversationId)) engine.hideMessageLocally(messageId);
  if (draftOf(conversationId) === draft) useDraftStore.getState().clear(conversationId);
  // Withdraws the notifications of what is gone, and deletes its files.
  engine.sweepExpired();
}

function draftOf(conversationId: string) {
  return useDraftStore.getState().byConversation[conversationId];
}

function failedBefore(time: number, conversationId: string): string[] {
  const isFailed = and(eq(messages.status, "failed"), eq(messages.hiddenLocally, false));
  return db
    .select({ id: messages.id })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), isFailed, lte(messages.clientTs, time)))
    .all()
    .map(({ id }) => id);
}
