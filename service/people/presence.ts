import type { PresenceView } from "../../src/model/views";
import type { Change } from "../Change";
import { on } from "../frameHandler";
import type { Store } from "../store";
import { isoTime } from "../times";
import { isBlockBetween } from "./blocking";

type Person = { id: string; seen_at: number | null };

export const presenceFrames = [
  on("presence", (change, connection, frame) => {
    watchPresence(change, connection.userId, () => {
      connection.isActive = frame.state === "active";
    });
  }),
];

/** Does what may bring somebody online or take them offline, and tells the others if it did. */
export function watchPresence<Result>(change: Change, userId: string, work: () => Result): Result {
  const wasOnline = change.connections.isOnline(userId);
  const result = work();
  const isOnline = change.connections.isOnline(userId);
  if (wasOnline && !isOnline)
    change.store.run("update users set seen_at = ? where id = ?", change.now, userId);
  if (wasOnline !== isOnline && sharesPresence(change.store, userId)) {
    const receivers = sharers(change.store, userId).map(({ id }) => id);
    change.toUsers(receivers, { type: "presence", presence: [presenceOf(change, userId)] });
  }
  return result;
}

/** Everybody whose presence this person may see: only who shares theirs sees that of others. */
export function presenceFor(change: Change, userId: string): PresenceView[] {
  if (!sharesPresence(change.store, userId)) return [];
  return sharers(change.store, userId).map((person) => viewOf(change, person));
}

/** After the setting changed: now both sides see each other, or neither does. */
export function tellSharing(change: Change, userId: string) {
  for (const { id } of sharers(change.store, userId)) showPresence(change, userId, id);
}

/** After a block came or went. Between people who hide their presence anyway nothing is said of it. */
export function tellBlock(change: Change, userId: string, otherId: string) {
  const isShared = sharesPresence(change.store, userId) && sharesPresence(change.store, otherId);
  if (isShared) showPresence(change, userId, otherId);
}

/** Tells two people what each may see of the other from now on. */
function showPresence(change: Change, userId: string, otherId: string) {
  const { store } = change;
  const isShown =
    sharesPresence(store, userId) &&
    sharesPresence(store, otherId) &&
    !isBlockBetween(store, userId, otherId);
  const view = (id: string): PresenceView =>
    isShown ? presenceOf(change, id) : { userId: id, online: false, lastSeenAt: null, hidden: true };
  change.toUsers([userId], { type: "presence", presence: [view(otherId)] });
  change.toUsers([otherId], { type: "presence", presence: [view(userId)] });
}

function sharesPresence(store: Store, userId: string): boolean {
  const row = store.first("select 1 from users where id = ? and settings ->> '$.sharesPresence'", userId);
  return row !== undefined;
}

/** All others who share theirs, and no block stands between. */
function sharers(store: Store, userId: string): Person[] {
  return store.all<Person>(
    `select id, seen_at from users where id <> ?1 and deleted_at is null and settings ->> '$.sharesPresence'
     and not exists (select 1 from blocks where user_id = users.id and blocked_id = ?1)
     and not exists (select 1 from blocks where user_id = ?1 and blocked_id = users.id)`,
    userId,
  );
}

function presenceOf(change: Change, userId: string): PresenceView {
  return viewOf(change, change.store.first<Person>("select id, seen_at from users where id = ?", userId)!);
}

function viewOf({ connections }: Change, { id, seen_at }: Person): PresenceView {
  const online = connections.isOnline(id);
  return { userId: id, online, lastSeenAt: online ? null : isoTime(seen_at) };
}
