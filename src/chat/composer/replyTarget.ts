import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import type { Message } from "../../db/messageQueries";
import { useDraftStore } from "../../sync/drafts";
import { shownMessage } from "../messages/loadedPart";

// The draft keeps the answered message's id alone: what was deleted meanwhile must not go on standing over the field.

/** What a chat's draft answers. Null when that is nothing, or no longer there. */
export function replyTargetIn(db: AppDatabase, conversationId: string): Message | null {
  return shownMessage(db, conversationId, replyIdIn(conversationId));
}

export function useReplyTarget(conversationId: string): Message | null {
  const replyToId = useDraftStore(() => replyIdIn(conversationId));
  return useDbQuery(
    (db) => shownMessage(db, conversationId, replyToId),
    [conversationId, replyToId],
    replyToId === null ? [] : ["messages"],
  );
}

export function setReplyTargetIn(conversationId: string, message: Message | null) {
  const { byConversation, set } = useDraftStore.getState();
  const draft = byConversation[conversationId] ?? { text: "" };
  set(conversationId, { ...draft, replyToId: message?.id ?? null });
}

function replyIdIn(conversationId: string): string | null {
  return useDraftStore.getState().byConversation[conversationId]?.replyToId ?? null;
}
