import { useMemo } from "react";
import { useDbQuery } from "./liveQuery";
import { listUsers, type User } from "./peopleQueries";

/** Everybody this phone knows, by display name. */
export function useUsersById(): ReadonlyMap<string, User> {
  const users = useDbQuery(listUsers, [], ["users"]);
  return useMemo(() => new Map(users.map((user) => [user.id, user])), [users]);
}
