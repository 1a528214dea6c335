/*
 * Picks the chats a message can be forwarded to. It starts from the stored conversation list,
 * drops groups where this person may not post and direct chats with someone blocked or deleted,
 * then moves the notes to the front.
 */
import { and, eq } from "drizzle-orm";
import { type ConversationSummary, listConversations } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import type { User } from "../../db/peopleQueries";
import { conversationMembers, conversations } from "../../db/schema/chats";

/** The chats that take something from this person, the one with oneself first. */
export function forwardTargets(
  db: AppDatabase,
  meId: string,
  usersById: ReadonlyMap<string, Pick<User, "blocked" | "deleted">>,
): ConversationSummary[] {
  // Fetched once as a set, so the filter below needs no query per chat.
  const silentGroups = groupsWhereOnlyOthersPost(db, meId);
  const targets = listConversations(db, meId).filter(({ conversation, memberIds }) => {
    if (conversation.kind === "group") return !silentGroups.has(conversation.id);
    // Groups have returned above. Where no other member or no known user is found, `other` is
    // undefined and the chat stays, which is how the notes get through.
    const other = usersById.get(memberIds.find((id) => id !== meId) ?? "");
    return !other?.blocked && !other?.deleted;
  });
  const isOwn = ({ conversation }: ConversationSummary) => conversation.noteToSelf;
  // Both filters keep the order of `listConversations` within their part.
  return [...targets.filter(isOwn), ...targets.filter((target) => !isOwn(target))];
}

/** The service would refuse whatever is sent there. */
function groupsWhereOnlyOthersPost(db: AppDatabase, meId: string): Set<string> {
  // Both conditions are needed: with "admins" posting, only the plain "member" role is shut out,
  // so owners keep their own channel.
  const groups = db
    .select({ id: conversations.id })
    .from(conversations)
    .innerJoin(conversationMembers, eq(conversationMembers.conversationId, conversations.id))
    .where(
      and(
        eq(conversations.postMessages, "admins"),
        eq(conversationMembers.userId, meId),
        eq(conversationMembers.role, "member"),
      ),
    )
    .all();
  return new Set(groups.map(({ id }) => id));
}
