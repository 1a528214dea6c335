import type { ChatRow } from "../chats/membership";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";

export function blockedBy(store: Store, userId: string): string[] {
  return store
    .all<{ blocked_id: string }>("select blocked_id from blocks where user_id = ?", userId)
    .map(({ blocked_id }) => blocked_id);
}

export function hasBlocked(store: Store, userId: string, otherId: string): boolean {
  return (
    store.first("select 1 from blocks where user_id = ? and blocked_id = ?", userId, otherId) !== undefined
  );
}

/** A block works both ways: neither hears of the other in private. */
export function isBlockBetween(store: Store, userId: string, otherId: string): boolean {
  return hasBlocked(store, userId, otherId) || hasBlocked(store, otherId, userId);
}

/** In a direct chat nothing reaches somebody who blocked, was blocked or has deleted the account. */
export function refuseUnreachable(store: Store, chat: ChatRow, userId: string) {
  if (chat.kind !== "direct") return;
  const other = store.first<{ id: string; deleted_at: number | null }>(
    `select id, deleted_at from users join members on user_id = users.id
     where conversation_id = ? and user_id <> ?`,
    chat.id,
    userId,
  );
  if (!other) return;
  if (other.deleted_at !== null) throw new Failure("forbidden", MESSAGES.accountDeleted);
  if (isBlockBetween(store, userId, other.id)) throw new Failure("forbidden", MESSAGES.blocked);
}
