import { db } from "../db/connection";
import { newestSeq } from "../db/messageQueries";
import { api } from "../foundation/endpoints";
import { maybeEngine } from "../sync/engineInUse";
import { clearedSeqOf } from "../sync/expiry";
import { storeChat } from "../sync/storeChat";

/** Empties the chat on all devices of the user; with `remove` it also leaves the lists until a new message comes. */
export async function clearChat(conversationId: string, meId: string, remove = false) {
  const upToSeq = Math.max(newestSeq(db, conversationId), clearedSeqOf(db, conversationId));
  storeChat(await api.conversations.clear(conversationId, upToSeq, remove), meId);
  // Withdraws the notifications of what is gone, and deletes its files.
  maybeEngine()?.sweepExpired();
}
