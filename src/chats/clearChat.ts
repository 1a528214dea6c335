import { eq, max } from "drizzle-orm";
import { db } from "../db/connection";
import { messages } from "../db/schema/chats";
import { api } from "../foundation/endpoints";
import { maybeEngine } from "../sync/engineInUse";
import { clearedSeqOf } from "../sync/expiry";
import { storeChat } from "../sync/storeChat";

/** Empties the chat on all devices of the user; with `remove` it also leaves the lists until a new message comes. */
export async function clearChat(conversationId: string, meId: string, remove = false) {
  const newest = db
    .select({ seq: max(messages.seq) })
    .from(messages)
    .where(eq(messages.conversationId, conversationId))
    .get();
  const upToSeq = Math.max(newest?.seq ?? 0, clearedSeqOf(db, conversationId));
  storeChat(await api.conversations.clear(conversationId, upToSeq, remove), meId);
  // Withdraws the notifications of what is gone, and deletes its files.
  maybeEngine()?.sweepExpired();
}
