import { useMemo } from "react";
import { useDbQuery } from "../db/liveQuery";
import { activeMemberIds, type User } from "../db/peopleQueries";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";

/** Whom a plan is about: who is in its chat, and others who still have a part in it. Oneself first, then by name. */
export function usePlanPeople(
  conversationId: string | undefined,
  otherIds: readonly string[],
  meId: string,
): User[] {
  const usersById = useUsersById();
  const memberIds = useDbQuery(
    (db) => (conversationId ? activeMemberIds(db, conversationId) : []),
    [conversationId],
    ["conversation_members"],
  );
  return useMemo(() => {
    const ids = new Set([...memberIds, ...otherIds]);
    const people = [...usersById.values()].filter(({ id }) => ids.has(id));
    return [...people.filter(({ id }) => id === meId), ...people.filter(({ id }) => id !== meId)];
  }, [usersById, memberIds, otherIds, meId]);
}

export function firstName(user: Pick<User, "displayName"> | undefined, unknown = t("Someone")): string {
  return user?.displayName.split(" ", 1)[0] || unknown;
}
