import { and, eq, isNull, or } from "drizzle-orm";
import { db } from "../db/connection";
import { getMessage, newestSeq } from "../db/messageQueries";
import { messages } from "../db/schema/chats";
import { api } from "../foundation/endpoints";
import { useDraftStore } from "../sync/drafts";
import { maybeEngine } from "../sync/engineInUse";
import { clearedSeqOf, TELLS_OF_SHARED_PAST } from "../sync/incoming/expiry";
import { keepChat } from "./organizeChat";

/**
 * Empties the chat on all devices of the user; with `remove` it also leaves the lists until a new message comes. What
 * only this phone knows of goes along: the draft, messages that could not be sent, and notices that no other phone's
 * clear takes away.
 */
export async function clearChat(conversationId: string, meId: string, remove = false) {
  const known = onlyHereIn(conversationId);
  const draft = draftOf(conversationId);
  const upToSeq = Math.max(newestSeq(db, conversationId), clearedSeqOf(db, conversationId));
  const request = () => api.conversations.clear(conversationId, upToSeq, remove);
  // The messages stay until the service has agreed. The lists leave the chat out at once.
  await keepChat(conversationId, () => (remove ? { removedSeq: upToSeq } : {}), request, meId);

  const engine = maybeEngine();
  if (engine?.meId !== meId) return;
  for (const id of known) {
    const message = getMessage(db, id);
    if (message?.status === "failed" || message?.kind === "system") engine.hideMessageLocally(id);
  }
  if (draftOf(conversationId) === draft) useDraftStore.getState().clear(conversationId);
  // Withdraws the notifications of what is gone, and deletes its files.
  engine.sweepExpired();
}

function draftOf(conversationId: string) {
  return useDraftStore.getState().byConversation[conversationId];
}

/**
 * Told by what was there, and by no time or number: a clock that was wrong when they were written may be right by now,
 * and the service could have a notice hidden that comes meanwhile.
 */
function onlyHereIn(conversationId: string): string[] {
  return db
    .select({ id: messages.id })
    .from(messages)
    .where(
      and(
        eq(messages.conversationId, conversationId),
        or(isNull(messages.seq), TELLS_OF_SHARED_PAST),
        eq(messages.hiddenLocally, false),
      ),
    )
    .all()
    .map(({ id }) => id);
}
