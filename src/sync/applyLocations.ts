import { and, eq, not, type SQL } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { friendLocations, liveShares } from "../db/schema/places";
import { writeRows } from "../db/writeRows";
import type { LiveShareView, LocationView } from "../model/views";
import { msOr, msOrNull } from "./times";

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

export function applyLiveShare(db: AppDatabase, share: LiveShareView) {
  writeLiveShares(db, [share]);
}

/** The whole list: all others go, except those that `keeps` picks. */
export function applyLiveShares(db: AppDatabase, list: LiveShareView[], keeps?: SQL) {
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
  writeLiveShares(db, list);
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

function writeLiveShares(db: AppDatabase, list: LiveShareView[]) {
  const rows = list.map(({ userId, conversationId, startedAt, expiresAt, deviceId = null }) => ({
    ...{ userId, conversationId, deviceId },
    startedAt: msOr(startedAt),
    expiresAt: msOrNull(expiresAt),
  }));
  writeRows(db, liveShares, rows, { key: ["userId", "conversationId"] });
}
