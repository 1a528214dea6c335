import { useDbQuery } from "../db/liveQuery";
import { isFirstPlanListHere } from "../sync/plans/planLists";

/** False while somebody is new in a chat, or on a phone, and nobody can say there yet who owes what. */
export function useArePlansKnown(conversationId: string): boolean {
  return useDbQuery((db) => isFirstPlanListHere(db, conversationId), [conversationId], ["kv"]);
}
