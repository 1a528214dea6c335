import { and, eq, gt, isNull, max, ne, sql } from "drizzle-orm";
import { isJsonObject } from "../model/json";
import type { AppDatabase } from "./handle";
import { note, noted } from "./notes";
import { conversations, messages } from "./schema/chats";

const SEEN_AT = "calls.seenAt";

/** Calls of others that nobody answered, or that others answered without me. */
export function missedCallsSince(db: AppDatabase, myUserId: string, since: number): number {
  const calls = db
    .select({ content: messages.content })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(and(isCall, gt(messages.clientTs, since), ne(messages.senderId, myUserId)))
    .all();
  return calls.filter(({ content }) => isMissed(content, myUserId)).length;
}

/** Up to when the calls are seen; null before the first look. */
export function callsSeenAt(db: AppDatabase): number | null {
  const seenAt = noted(db, SEEN_AT);
  return seenAt === null ? null : Number(seenAt);
}

export function markCallsSeen(db: AppDatabase, now = Date.now()) {
  const newest = db
    .select({ at: max(messages.clientTs) })
    .from(messages)
    .where(IS_CALL_KIND)
    .get();
  const seenAt = newest?.at ?? now;
  if (callsSeenAt(db) !== seenAt) note(db, SEEN_AT, String(seenAt));
}

/** Nothing from before the first look counts as missed. */
export function missedCallBadge(db: AppDatabase, myUserId: string): number {
  const since = callsSeenAt(db);
  return since === null ? 0 : missedCallsSince(db, myUserId, since);
}

function isMissed(call: unknown, myUserId: string): boolean {
  if (!isJsonObject(call) || !Array.isArray(call.participants)) return false;
  return call.missed === true || !call.participants.includes(myUserId);
}

/** Written out: SQLite takes the index on calls for this very condition only. */
const IS_CALL_KIND = sql`${messages.kind} = 'call'`;
export const isCall = and(IS_CALL_KIND, eq(messages.hiddenLocally, false), isNull(messages.deletedAt));
