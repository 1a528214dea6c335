import { t } from "../foundation/i18n";
import { allows } from "../model/conversations";
import { type ChatRights, chatRights } from "./chatRights";
import { type Conversation, getConversation } from "./conversationQueries";
import type { AppDatabase } from "./handle";
import { getUser, listMembers, type User } from "./peopleQueries";

interface Place {
  conversation: Pick<Conversation, "kind" | "left" | "channel" | "postMessages"> | undefined;
  /** In a direct chat. */
  otherUser: Pick<User, "displayName" | "deleted" | "blocked"> | undefined;
  rights: Pick<ChatRights, "role">;
}

/** What stands in place of the field where this person can't write. Null where there is one. */
export function whyClosed({ conversation, otherUser, rights }: Place): string | null {
  if (conversation?.left) return t("You are no longer in this conversation.");
  if (otherUser?.deleted) return t("This account was deleted.");
  if (otherUser?.blocked) {
    const { displayName } = otherUser;
    return t("You blocked {displayName}.", { displayName });
  }
  if (conversation?.kind !== "group" || allows(conversation.postMessages, rights.role)) return null;
  return conversation.channel
    ? t("You follow this channel. Only its admins post here.")
    : t("Only admins can send messages here.");
}

/** The same for a stored chat. One that this phone hasn't heard of yet may turn out to have a field. */
export function whyClosedIn(db: AppDatabase, conversationId: string, meId: string): string | null {
  const conversation = getConversation(db, conversationId);
  const other =
    conversation?.kind === "direct" && listMembers(db, conversationId).find(({ userId }) => userId !== meId);
  return whyClosed({
    conversation,
    otherUser: other ? getUser(db, other.userId) : undefined,
    rights: chatRights(db, conversationId, meId),
  });
}
