import { and, count, desc, eq, gt, isNull, max, ne, sql } from "drizzle-orm";
import { CallContent } from "../model/content";
import type { ConversationKind } from "../model/limits";
import type { AppDatabase } from "./handle";
import { SHOWN_MEMBER_IDS } from "./peopleQueries";
import { conversations, messages } from "./schema/chats";
import { kv } from "./schema/queues";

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

const SEEN_AT = "calls.seenAt";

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
      memberIds: SHOWN_MEMBER_IDS.mapWith((ids: string): string[] => JSON.parse(ids)),
    })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(isCall)
    .orderBy(desc(messages.clientTs))
    .limit(limit)
    .all();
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
  return `${recent?.count ?? 0}:${recent?.latest ?? 0}`;
}

/** Calls of others that nobody answered, or that others answered without me. */
export function missedCallsSince(db: AppDatabase, myUserId: string, since: number): number {
  const calls = db
    .select({ content: messages.content })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(and(isCall, gt(messages.clientTs, since), ne(messages.senderId, myUserId)))
    .all();
  return calls.filter((call) => {
    const { data: content } = CallContent.safeParse(call.content);
    return content && (content.missed || !content.participants.includes(myUserId));
  }).length;
}

/** Up to when the calls are seen; null before the first look. */
export function callsSeenAt(db: AppDatabase): number | null {
  const stored = db.select({ value: kv.value }).from(kv).where(eq(kv.key, SEEN_AT)).get();
  return stored ? Number(stored.value) : null;
}

export function markCallsSeen(db: AppDatabase, now = Date.now()) {
  const newest = db
    .select({ at: max(messages.clientTs) })
    .from(messages)
    .where(IS_CALL_KIND)
    .get();
  const seenAt = newest?.at ?? now;
  if (callsSeenAt(db) === seenAt) return;
  const value = String(seenAt);
  db.insert(kv).values({ key: SEEN_AT, value }).onConflictDoUpdate({ target: kv.key, set: { value } }).run();
}

/** Nothing from before the first look counts as missed. */
export function missedCallBadge(db: AppDatabase, myUserId: string): number {
  const since = callsSeenAt(db);
  return since === null ? 0 : missedCallsSince(db, myUserId, since);
}

/** Written out: SQLite takes the index on calls for this very condition only. */
const IS_CALL_KIND = sql`${messages.kind} = 'call'`;
const isCall = and(IS_CALL_KIND, eq(messages.hiddenLocally, false), isNull(messages.deletedAt));
