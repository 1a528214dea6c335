import type { Store } from "../store";

/** Those of these people with whom somebody shares what they have read. Whoever keeps it back is not told of others. */
export function sharingReceipts(store: Store, userId: string, people: readonly string[]): Set<string> {
  const rows = store.all<{ id: string }>(
    `select id from users where id in (select value from json_each(?)) and settings ->> '$.sendReadReceipts'
     and (select settings ->> '$.sendReadReceipts' from users where id = ?)`,
    JSON.stringify(people),
    userId,
  );
  return new Set(rows.map(({ id }) => id));
}
