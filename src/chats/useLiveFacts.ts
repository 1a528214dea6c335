/*
 * Brings together what a chat's view has to know about its chat, from the phone's database, the
 * known users and the state of the connection. The rows of the chat and its members first lose the
 * fields that move with each message or receipt. Title, rights and the read-only state are then
 * worked out in one memo, so the same object is returned until one of its inputs changes.
 */
import { useMemo } from "react";
import { rightsOf } from "../db/chatRights";
import { conversationTitle, getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { useDbQuery } from "../db/liveQuery";
import { listMembers } from "../db/peopleQueries";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { useConnectionStore } from "../sync/connectionStore";
import type { ChatFacts, SteadyChat, SteadyMember } from "./chatFacts";

/** A chat that this phone doesn't have counts as a direct one with nobody. */
export function useLiveFacts(id: string, meId: string): ChatFacts {
  const conversation = useDbQuery((db) => steadyChat(db, id), [id], ["conversations"]);
  const members = useDbQuery((db) => steadyMembers(db, id), [id], ["conversation_members"]);
  const usersById = useUsersById();
  // Before that it may still come: a notification can be faster than its chat.
  const isMissing = useConnectionStore(({ state }) => !conversation && state === "synced");

  // These are all the values read inside; one that is left out of the list below would leave the
  // facts stale.
  return useMemo(() => {
    const activeMemberIds = members.filter(({ leftAt }) => leftAt === null).map(({ userId }) => userId);
    const isGroup = conversation?.kind === "group";
    // Who left a direct chat is still the one it is with.
    const other = isGroup ? undefined : members.find(({ userId }) => userId !== meId);
    // Undefined in a group, for a chat that isn't here, and while the user isn't known yet.
    const otherUser = other && usersById.get(other.userId);
    // A direct chat is named by its two people even when one has left; by active members alone it
    // would lose the other's name.
    const titleIds = otherUser ? [meId, otherUser.id] : activeMemberIds;
    // One reason is enough to make the chat read-only. In a group `otherUser` is undefined, so
    // only a missing chat or one that was left counts.
    return {
      conversation,
      members,
      activeMemberIds,
      usersById,
      otherUser,
      title: conversation ? conversationTitle(conversation, titleIds, usersById, meId) : t("Chat"),
      isGroup,
      isMissing,
      isReadOnly: Boolean(isMissing || conversation?.left || otherUser?.deleted || otherUser?.blocked),
      rights: rightsOf(
        conversation,
        members.find(({ userId }) => userId === meId),
      ),
    };
  }, [conversation, members, usersById, isMissing, meId]);
}

function steadyChat(db: AppDatabase, id: string): SteadyChat | undefined {
  const chat = getConversation(db, id);
  if (!chat) return undefined;
  // Taken out by name, so a column added to the table later becomes part of the facts unless it is
  // listed here too.
  const { lastSeq, cursorSeq, oldestSeq, lastMessageAt, myReadSeq, updatedAt, ...steady } = chat;
  return steady;
}

function steadyMembers(db: AppDatabase, id: string): SteadyMember[] {
  // The receipts of each member go, while leftAt stays because the active members are told by it.
  return listMembers(db, id).map(({ deliveredSeq, readSeq, ...steady }) => steady);
}
