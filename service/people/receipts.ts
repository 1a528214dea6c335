import type { Store } from "../store";

/** Whoever keeps to themselves what they have read is not told of others either. */
export function bothSendReceipts(store: Store, userId: string, otherId: string): boolean {
  const row = store.first<{ count: number }>(
    "select count(*) as count from users where id in (?, ?) and settings ->> '$.sendReadReceipts'",
    userId,
    otherId,
  );
  return row!.count === 2;
}
