/*
 * Takes in the positions that phones send, passes them to those who may see them and keeps the
 * last one for later. A position in the clear is kept per person in `positions`, a sealed one in
 * the row of its share. Who may see is worked out anew from the shares, the chat members and the
 * blocks each time. Work that can change this runs inside `watchPositions`, which compares the
 * watchers before and after.
 */
import { LocationBatchRequest, type LocationUpdate, SealedLocationsRequest } from "../../src/model/location";
import type { LocationView } from "../../src/model/views";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { isoTime } from "../times";
import { type ShareRow, sharesBy, watchersOf } from "./shareRows";
import { wantLiveKey } from "./wantedKeys";

export const positionEndpoints = [
  signedIn("POST /location", LocationBatchRequest, (change, { userId, deviceId }, { body }) => {
    // Only the device that started a share in the clear counts, so a second phone of the same
    // person changes nothing.
    const isPlain = runningShares(change, userId).some(
      ({ key_id, device_id }) => key_id === null && device_id === deviceId,
    );
    if (!isPlain) return; // of a share that has ended meanwhile, or was never in the clear
    // Of a batch only the last point is kept and sent on, so the phone has to put the newest at
    // the end.
    const position = positionOf(change, userId, body.points.at(-1)!);
    change.store.put("positions", { user_id: userId, position: JSON.stringify(position) });
    change.toUsers(plainWatchersOf(change.store, userId), { type: "location", ...position });
  }),

  signedIn("POST /location/sealed", SealedLocationsRequest, (change, { userId, deviceId }, { body }) => {
    const { store, now } = change;
    const shares = new Map(runningShares(change, userId).map((row) => [row.conversation_id, row]));
    for (const { conversationId, item } of body.positions) {
      const row = shares.get(conversationId);
      // Each item is judged by itself: one that doesn't fit is skipped and the others still go
      // through. A share in the clear has a null key id and so matches no item.
      if (!row || row.key_id !== item.sk || row.device_id !== deviceId || item.dv !== deviceId) continue;
      store.run(
        "update live_shares set position = ?, position_at = ? where conversation_id = ? and user_id = ?",
        JSON.stringify(item),
        now,
        conversationId,
        userId,
      );
      const frame = { userId, conversationId, item, receivedAt: change.time };
      for (const watcher of watchersOf(store, row)) {
        change.toUsers([watcher], { type: "location.sealed", ...frame });
        const devices = store.all<{ id: string }>("select id from devices where user_id = ?", watcher);
        // Does nothing for a device that has its key. One that lacks it gets another chance with
        // each position.
        for (const { id } of devices) wantLiveKey(change, row, { userId: watcher, deviceId: id });
      }
    }
  }),
];

/** The last positions that this person may see. */
export function positionsFor(store: Store, userId: string): LocationView[] {
  // Who may see is checked on reading, so a stored position doesn't show to somebody who has been
  // blocked since.
  return store
    .all<{ user_id: string; position: string }>("select * from positions where user_id <> ?", userId)
    .filter(({ user_id }) => plainWatchersOf(store, user_id).has(userId))
    .map(({ position }) => JSON.parse(position));
}

/** Whoever loses sight of these people's positions with this work hears of it, and forgets the last ones. */
export function watchPositions<Result>(change: Change, userIds: string[], work: () => Result): Result {
  const { store } = change;
  // Has to be read before the work, which may delete the very shares and memberships it comes
  // from.
  const before = userIds.map((userId) => ({ userId, watchers: watchersOfAny(store, userId) }));
  const result = work();
  for (const { userId, watchers } of before) {
    const left = watchersOfAny(store, userId);
    // With Ben and Cleo before and only Ben after, Cleo alone is told. Somebody who still sees the
    // person through another share isn't.
    const hidden = [...watchers].filter((watcher) => !left.has(watcher));
    if (hidden.length > 0) change.toUsers(hidden, { type: "location.hidden", userId });
    // A readable position outlives the work only while a share in the clear remains, even if
    // nobody lost sight.
    const isPlain = sharesBy(store, userId).some(({ key_id }) => key_id === null);
    if (!isPlain) store.run("delete from positions where user_id = ?", userId);
  }
  return result;
}

/** The phone stops when it is refused, so only without any share. */
function runningShares({ store, now }: Change, userId: string): ShareRow[] {
  // A row can outlast its end until `shareExpiry` removes it, so the time is checked here too.
  const running = sharesBy(store, userId).filter(({ expires_at }) => expires_at === null || expires_at > now);
  if (running.length === 0) throw new Failure("forbidden", MESSAGES.notAllowed);
  return running;
}

/** Of any share, in the clear or sealed. */
function watchersOfAny(store: Store, userId: string): Set<string> {
  return new Set(sharesBy(store, userId).flatMap((row) => watchersOf(store, row)));
}

function plainWatchersOf(store: Store, userId: string): Set<string> {
  const plain = sharesBy(store, userId).filter(({ key_id }) => key_id === null);
  return new Set(plain.flatMap((row) => watchersOf(store, row)));
}

/** A phone's clock may be ahead: nothing was measured after it arrived. */
function positionOf({ now, time }: Change, userId: string, point: LocationUpdate): LocationView {
  const { lat, lng, accuracyM = null, heading = null, speedMps = null, recordedAt } = point;
  // Sent at 12:00:00 with a recorded time of 12:00:05, a point is kept as of 12:00:00.
  const at = Math.min(Date.parse(recordedAt), now);
  return { userId, lat, lng, accuracyM, heading, speedMps, recordedAt: isoTime(at), receivedAt: time };
}
