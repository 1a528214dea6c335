import type { AppDatabase } from "../db/handle";
import { activeMemberIds } from "../db/peopleQueries";
import { isAccountKeyless } from "./e2eeStore";
import { identityOf } from "./identity";
import { isSealed, wereKeysHere } from "./sealedChats";

/**
 * Whether this phone would seal a message to the chat, by what it knows itself. It asks nobody: the service could say
 * anything.
 */
export function sealsHere(db: AppDatabase, conversationId: string, ownUserId: string): boolean {
  if (isSealed(db, conversationId)) return true;
  if (isAccountKeyless() && !wereKeysHere(db)) return false;
  const others = activeMemberIds(db, conversationId).filter((userId) => userId !== ownUserId);
  return others.length > 0 && others.every((userId) => identityOf(db, userId) !== null);
}
