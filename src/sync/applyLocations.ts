import { and, eq, not, type SQL } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { friendLocations, liveShares } from "../db/schema/places";
import { writeRows } from "../db/writeRows";
import type { LiveShareView, LocationView } from "../model/views";
import { msOr, msOrNull } from "./times";

const MINUTE_MS = 60_000;

export function applyLocation(db: AppDatabase, location: LocationView) {
  writeLocations(db, [location]);
}

/** The whole list: all others go. */
export function applyLocations(db: AppDatabase, list: LocationView[]) {
  const listed = list.map(({ userId }) => userId);
  db.delete(friendLocations)
    .where(not(oneOf(friendLocations.userId, listed)))
    .run();
  writeLocations(db, list);
}

/** `aheadMs`: by how much the phone's clock is ahead of the service's. */
export function applyLiveShare(db: AppDatabase, share: LiveShareView, aheadMs = 0) {
  writeLiveShares(db, [share], aheadMs);
}

/** The whole list: all others go, except those that `keeps` picks. */
export function applyLiveShares(db: AppDatabase, list: LiveShareView[], aheadMs = 0, keeps?: SQL) {
  const stored = db
    .select({ userId: liveShares.userId, conversationId: liveShares.conversationId })
    .from(liveShares)
    .where(keeps && not(keeps))
    .all();
  const isListed = (share: (typeof stored)[number]) =>
    list.some(
      ({ userId, conversationId }) => userId === share.userId && conversationId === share.conversationId,
    );
  for (const share of stored) {
    if (!isListed(share)) removeLiveShare(db, share.userId, share.conversationId);
  }
  writeLiveShares(db, list, aheadMs);
}

export function removeLiveShare(db: AppDatabase, userId: string, conversationId: string) {
  db.delete(liveShares)
    .where(and(eq(liveShares.userId, userId), eq(liveShares.conversationId, conversationId)))
    .run();
}

function writeLocations(db: AppDatabase, list: LocationView[]) {
  const rows = list.map((location) => ({
    ...location,
    recordedAt: msOr(location.recordedAt),
    receivedAt: msOr(location.receivedAt),
  }));
  writeRows(db, friendLocations, rows, { key: ["userId"] });
}

function writeLiveShares(db: AppDatabase, list: LiveShareView[], aheadMs: number) {
  // The phone shows and sends by its own clock, which may be hours off. In whole minutes: with each other end, sending
  // is set up anew.
  const shift = Math.round(aheadMs / MINUTE_MS) * MINUTE_MS;
  const rows = list.map(({ userId, conversationId, startedAt, expiresAt, deviceId = null }) => ({
    ...{ userId, conversationId, deviceId },
    startedAt: msOr(startedAt),
    expiresAt: shifted(msOrNull(expiresAt), shift),
  }));
  writeRows(db, liveShares, rows, { key: ["userId", "conversationId"] });
}

function shifted(time: number | null, byMs: number): number | null {
  return time === null ? null : time + byMs;
}
