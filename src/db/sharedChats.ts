/*
 * Finds the chats that two people share. `chatsOfBoth` joins the member table twice, once for each
 * person, and the two prepared queries add their own conditions to it; the ids are filled in at
 * each call. `directChatsWith` stands apart: it takes many people and asks nothing about who has
 * left.
 */
import { and, eq, isNull, sql } from "drizzle-orm";
import { alias } from "drizzle-orm/sqlite-core";
import { oneOf } from "./batches";
import type { Conversation } from "./conversationQueries";
import type { AppDatabase } from "./handle";
import { given, prepared } from "./prepared";
import { conversationMembers, conversations } from "./schema/chats";

/** The chat of the two alone, also when the other person has left it. With oneself: the notes. */
export function directChatWith(db: AppDatabase, meId: string, userId: string): Conversation | null {
  return directChat(db).get({ meId, userId })?.chat ?? null;
}

/** Groups, channels and communities that both are in, by name. */
export function groupsInCommon(db: AppDatabase, meId: string, userId: string): Conversation[] {
  const groups = sharedGroups(db).all({ meId, userId });
  return groups.map(({ chat }) => chat).sort((a, b) => (a.name ?? "").localeCompare(b.name ?? ""));
}

/** With people who have left them too. */
export function directChatsWith(db: AppDatabase, userIds: string[]): string[] {
  // Nobody given means no chats, without a query. Below, `selectDistinct` keeps a chat from coming
  // back twice when several of its members are in the list.
  if (userIds.length === 0) return [];
  return db
    .selectDistinct({ id: conversations.id })
    .from(conversations)
    .innerJoin(conversationMembers, eq(conversationMembers.conversationId, conversations.id))
    .where(and(eq(conversations.kind, "direct"), oneOf(conversationMembers.userId, userIds)))
    .all()
    .map(({ id }) => id);
}

const me = alias(conversationMembers, "me");
const other = alias(conversationMembers, "other");
/**
 * Both must hold: the chat isn't marked as left, and my own member row has no leaving time.
 */
const amInIt = [eq(conversations.left, false), isNull(me.leftAt)];

/**
 * SQLite gives 1 or 0 for this, which is compared with `noteToSelf`. With equal ids both joins
 * meet the same member row, so without this condition any direct chat of mine would pass for the
 * notes.
 */
const isWithMyself = sql`(${given("meId")} = ${given("userId")})`;
const directChat = prepared((db) =>
  chatsOfBoth(
    db,
    eq(conversations.kind, "direct"),
    eq(conversations.noteToSelf, isWithMyself),
    ...amInIt,
  ).prepare(),
);

const sharedGroups = prepared((db) =>
  chatsOfBoth(db, eq(conversations.kind, "group"), ...amInIt, isNull(other.leftAt)).prepare(),
);

function chatsOfBoth(db: AppDatabase, ...conditions: Parameters<typeof and>) {
  return db
    .select({ chat: conversations })
    .from(conversations)
    .innerJoin(me, and(eq(me.conversationId, conversations.id), eq(me.userId, given("meId"))))
    .innerJoin(other, and(eq(other.conversationId, conversations.id), eq(other.userId, given("userId"))))
    .where(and(...conditions));
}
