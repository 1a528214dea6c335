import type { User } from "../db/peopleQueries";

/** With this person, or without them. Always in one order: who is ticked and unticked again leaves all as it was. */
export function toggled(userIds: readonly string[], userId: string): string[] {
  return userIds.includes(userId) ? userIds.filter((id) => id !== userId) : [...userIds, userId].sort();
}

/** Those who were picked before stand first: below the edge of the screen, they would come along unseen. */
export function pickedFirst(people: readonly User[], pickedIds: readonly string[]): User[] {
  const picked = new Set(pickedIds);
  return [...people.filter(({ id }) => picked.has(id)), ...people.filter(({ id }) => !picked.has(id))];
}
