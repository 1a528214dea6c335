import type { AppDatabase } from "../db/handle";
import { useDbQuery } from "../db/liveQuery";
import { getUser } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import type { BroadcastList } from "./broadcastStore";

/** "Ana and Ben", "Ana, Ben and 2 more". */
export function listPeople(db: AppDatabase, { userIds }: Pick<BroadcastList, "userIds">): string {
  const names = userIds.flatMap((userId) => getUser(db, userId)?.displayName || []);
  if (names.length <= 2) return names.join(t(" and "));
  const [first, second] = names;
  return t("{first}, {second} and {count} more", { first, second, count: names.length - 2 });
}

/** The same, with the names that people have now. */
export function useListPeople(list: BroadcastList): string {
  return useDbQuery((db) => listPeople(db, list), [list], ["users"]);
}
