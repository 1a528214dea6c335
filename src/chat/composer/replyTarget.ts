import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import type { Message } from "../../db/messageQueries";
import { changeDraft, type Draft, useDraftStore } from "../../sync/drafts";
import { shownMessage } from "../messages/loadedPart";

// The draft keeps the ids of messages alone: what was deleted meanwhile must not go on standing over the field.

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
  changeDraft(conversationId, { replyToId: message?.id ?? null });
}

/** The correction that somebody left half-written, unless its message has gone meanwhile. */
export function keptEditIn(db: AppDatabase, conversationId: string): NonNullable<Draft["edit"]> | null {
  const edit = useDraftStore.getState().byConversation[conversationId]?.edit;
  return edit && isThere(db, conversationId, edit.id) ? edit : null;
}

/** Nothing is left to correct then: the draft comes back, and what was written of the correction goes. */
export function useHasEditedGone(conversationId: string, messageId: string | undefined): boolean {
  return useDbQuery(
    (db) => messageId !== undefined && !isThere(db, conversationId, messageId),
    [conversationId, messageId],
    messageId === undefined ? [] : ["messages"],
  );
}

function isThere(db: AppDatabase, conversationId: string, messageId: string): boolean {
  return shownMessage(db, conversationId, messageId)?.deletedAt === null;
}

function replyIdIn(conversationId: string): string | null {
  return useDraftStore.getState().byConversation[conversationId]?.replyToId ?? null;
}
