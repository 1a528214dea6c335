/*
 * Looks up chat members and users in the local database. The exported functions run statements
 * kept further down, which `prepared` builds at their first use on a database and hands out again
 * afterwards, within its transactions too. Values go in by placeholder name at each run, so one
 * built query serves any chat or person. Lists of users are put in order after reading, not by
 * SQL.
 */
import { and, eq, getTableColumns, isNull, sql } from "drizzle-orm";
import { plainName } from "../model/plainName";
import type { AppDatabase } from "./handle";
import { given, prepared } from "./prepared";
import { rowReader } from "./rowReader";
import { conversationMembers, users } from "./schema/chats";

export type User = typeof users.$inferSelect;
export type ConversationMember = typeof conversationMembers.$inferSelect;

/** Those who left included. */
export function listMembers(db: AppDatabase, conversationId: string): ConversationMember[] {
  return membersOf(db).all({ conversationId });
}

/** Those who left included. */
export function allMemberIds(db: AppDatabase, conversationId: string): string[] {
  return memberIdsOf(db)
    .all({ conversationId })
    .map(({ userId }) => userId);
}

/**
 * Leaves out those who left: only rows whose `leftAt` is null count.
 */
export function activeMemberIds(db: AppDatabase, conversationId: string): string[] {
  return activeMemberIdsOf(db)
    .all({ conversationId })
    .map(({ userId }) => userId);
}

export function getUser(db: AppDatabase, userId: string): User | undefined {
  return userById(db).get({ userId });
}

export function listUsers(db: AppDatabase): User[] {
  // `values()` gives bare lists of values, which `readUser` turns into rows with less work than
  // the query builder's own reading.
  return allUsers(db).values().map(readUser).sort(byName);
}

export function listBlockedUsers(db: AppDatabase): User[] {
  return blockedUsers(db).all().sort(byName);
}

/**
 * For queries over `conversations`: whom a chat list shows as the members of each chat; `values()` gives them as JSON
 * text. A direct chat keeps naming the person who left it.
 */
export const SHOWN_MEMBER_IDS = sql`(
  select json_group_array(user_id order by user_id) from conversation_members
  where conversation_id = conversations.id and (conversations.kind = 'direct' or left_at is null))`.mapWith(
  (ids: string): string[] => JSON.parse(ids),
);

const { userId } = conversationMembers;
/**
 * This name must match the key that callers pass to `all`.
 */
const isInChat = eq(conversationMembers.conversationId, given("conversationId"));

const membersOf = prepared((db) => db.select().from(conversationMembers).where(isInChat).prepare());

const memberIdsOf = prepared((db) =>
  db.select({ userId }).from(conversationMembers).where(isInChat).prepare(),
);

const activeMemberIdsOf = prepared((db) =>
  db
    .select({ userId })
    .from(conversationMembers)
    .where(and(isInChat, isNull(conversationMembers.leftAt)))
    .prepare(),
);

const userById = prepared((db) =>
  db
    .select()
    .from(users)
    .where(eq(users.id, given("userId")))
    .prepare(),
);

/**
 * Takes values by position, so its columns must stand in the order in which `allUsers` selects
 * them; both follow `users`.
 */
const readUser = rowReader(getTableColumns(users));
const allUsers = prepared((db) => db.select().from(users).prepare());

const blockedUsers = prepared((db) => db.select().from(users).where(eq(users.blocked, true)).prepare());

/** SQLite puts small letters and accents after "Z". */
function byName(a: User, b: User): number {
  const [first, second] = [plainName(a.displayName), plainName(b.displayName)];
  // For the plain names "a" and "b" this is 0 - 1 = -1, so "a" comes first; equal names give 0 and
  // keep the query's order.
  return Number(first > second) - Number(first < second);
}
