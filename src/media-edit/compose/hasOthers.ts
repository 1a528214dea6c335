import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { activeMemberIds, allMemberIds } from "../../db/peopleQueries";

/** Whether anybody but the sender could open what is sent. Who left a direct chat is still the one it is with. */
export function hasOthers(db: AppDatabase, conversationId: string): boolean {
  const isGroup = getConversation(db, conversationId)?.kind === "group";
  return (isGroup ? activeMemberIds : allMemberIds)(db, conversationId).length > 1;
}
