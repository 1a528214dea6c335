/*
 * Derives what the chat info page needs from the live facts of one chat: who is still a member,
 * who the other person is, and what may be edited.
 */
import { useAuthStore } from "../auth/authStore";
import { useLiveFacts } from "../chats/useLiveFacts";
import type { ChatInfo } from "./infoPage";

/** Null for a chat that this phone doesn't have. */
export function useChatInfo(id: string): ChatInfo | null {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  // isReadOnly is taken out here so that the spread below doesn't pass it on.
  const { conversation: chat, isReadOnly, ...facts } = useLiveFacts(id, meId);
  if (!chat) return null;

  const { members, isGroup, rights } = facts;
  // Having left turns off group editing and the expiry setting alike, whatever the rights say.
  const isActiveGroup = isGroup && !chat.left;
  return {
    ...facts,
    chat,
    meId,
    currentMembers: members.filter(({ leftAt }) => leftAt === null),
    otherId: isGroup ? undefined : members.find(({ userId }) => userId !== meId)?.userId,
    isActiveGroup,
    canEditGroup: isActiveGroup && rights.editInfo,
    canSetExpiry: !chat.left && rights.editInfo,
  };
}
