/*
 * Shortens names for use in sentences and matches people against a typed search.
 */
import type { AppDatabase } from "../db/handle";
import { getUser, type User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { plainName } from "../model/plainName";

export function firstNameOf(db: AppDatabase, userId: string): string {
  // "Someone" stands in only for a missing user: an empty display name stays empty.
  return getUser(db, userId)?.displayName.split(" ", 1)[0] ?? t("Someone");
}

/** "Ana", "Ana and Ben", "Ana, Ben and 2 more". */
export function firstNames(db: AppDatabase, userIds: readonly string[]): string {
  const names = userIds.map((userId) => firstNameOf(db, userId));
  if (names.length <= 2) return names.join(t(" and "));
  return t("{value} and {value2} more", { value: names.slice(0, 2).join(", "), value2: names.length - 2 });
}

/** Whether the search, perhaps for an "@username", finds this person. */
export function isFoundBy(search: string, { displayName, username }: Pick<User, "displayName" | "username">) {
  const wanted = plainName(search.trim());
  return plainName(displayName).includes(wanted) || `@${username}`.includes(wanted);
}
