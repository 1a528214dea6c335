/*
 * Finds the groups that a person could bring into a community, with one query on this phone's
 * database. The person's own membership decides whether they run the group, and the chat's row
 * whether it is free.
 */
import { and, desc, eq, inArray, isNull, ne } from "drizzle-orm";
import type { Conversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { conversationMembers, conversations } from "../db/schema/chats";

/** The groups and channels that this person runs and that belong to no community yet; the liveliest first. */
export function groupsToAdd(db: AppDatabase, communityId: string, meId: string): Conversation[] {
  const { id, kind, community, left, lastMessageAt } = conversations;
  const { userId, role, leftAt, conversationId } = conversationMembers;
  // Conditions of the join: a chat without a current admin or owner membership of this person gets
  // no row at all.
  const amAdmin = [
    eq(conversationId, id),
    eq(userId, meId),
    inArray(role, ["owner", "admin"]),
    isNull(leftAt),
  ];
  const isFree = [
    eq(kind, "group"),
    eq(community, false),
    isNull(conversations.communityId),
    eq(left, false),
    ne(id, communityId),
  ];
  return db
    .select({ group: conversations })
    .from(conversations)
    .innerJoin(conversationMembers, and(...amAdmin))
    .where(and(...isFree))
    .orderBy(desc(lastMessageAt))
    .all()
    .map(({ group }) => group);
}
