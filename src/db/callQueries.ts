/*
 * Reads calls from the messages that sum them up, each joined to its chat. `listCallHistory` gives
 * full entries, while `recentCallsKey` boils the calls after a time down to a short text to
 * compare. Both use `isCall` and the same inner join, so a call whose chat has no row appears in
 * neither.
 */
import { and, count, desc, eq, gt, max } from "drizzle-orm";
import { CallContent } from "../model/content";
import type { ConversationKind } from "../model/enumerations";
import type { AppDatabase } from "./handle";
import { isCall } from "./missedCalls";
import { SHOWN_MEMBER_IDS } from "./peopleQueries";
import { conversations, messages } from "./schema/chats";

export interface CallHistoryEntry {
  /** The message that sums the call up. */
  id: string;
  conversationId: string;
  at: number;
  content: CallContent;
  conversationKind: ConversationKind;
  conversationName: string | null;
  avatarBlobId: string | null;
  left: boolean;
  /** In ascending order. */
  memberIds: string[];
}

/** Newest first. */
export function listCallHistory(db: AppDatabase, limit = 300): CallHistoryEntry[] {
  const rows = db
    .select({
      id: messages.id,
      conversationId: messages.conversationId,
      at: messages.clientTs,
      content: messages.content,
      conversationKind: conversations.kind,
      conversationName: conversations.name,
      avatarBlobId: conversations.avatarBlobId,
      left: conversations.left,
      memberIds: SHOWN_MEMBER_IDS,
    })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(isCall)
    .orderBy(desc(messages.clientTs))
    .limit(limit)
    .all();
  // Content that doesn't parse is dropped after the limit was applied, so the list can be shorter
  // than `limit` though older calls exist: 300 rows with two unreadable ones give 298 entries.
  return rows.flatMap((row) => {
    const { data: content } = CallContent.safeParse(row.content);
    return content ? [{ ...row, content }] : [];
  });
}

/** Changes with every call after `since`, and costs next to nothing: the calls tab watches it, not the history. */
export function recentCallsKey(db: AppDatabase, since: number): string {
  const recent = db
    .select({ count: count(), latest: max(messages.clientTs) })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(and(isCall, gt(messages.clientTs, since)))
    .get();
  // The count catches a call that arrives late with an older time, which the maximum would miss.
  // Without calls `max` is null, and the key is "0:0".
  return `${recent?.count ?? 0}:${recent?.latest ?? 0}`;
}
