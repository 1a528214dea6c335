import { and, eq, not, type SQL } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { liveKeys } from "../../db/schema/encryption";
import { friendLocations, liveShares } from "../../db/schema/places";
import { writeRows } from "../../db/writeRows";
import type { LiveShareView, LocationView } from "../../model/views";
import { msOr, msOrNull } from "../times";

const MINUTE_MS = 60_000;
/** A clock may be ahead by this much before its time stamps count as wrong. */
const CLOCK_SLACK_MS = MINUTE_MS;
const LONGEST_WAIT_MS = 10 * MINUTE_MS;

/** A position in the clear. It counts only of somebody who shares like that: the service could make up others. */
export function applyLocation(db: AppDatabase, location: LocationView, aheadMs = 0) {
  const shares = db
    .select({ key: liveKeys.keyId })
    .from(liveShares)
    .leftJoin(
      liveKeys,
      and(eq(liveKeys.userId, liveShares.userId), eq(liveKeys.conversationId, liveShares.conversationId)),
    )
    .where(eq(liveShares.userId, location.userId))
    .all();
  if (shares.some(({ key }) => key === null)) writeLocations(db, [location], aheadMs);
}

/** This person shows their place here in no way any more. */
export function hideLocation(db: AppDatabase, userId: string) {
  db.delete(friendLocations).where(eq(friendLocations.userId, userId)).run();
}

/** The whole list: all others go. */
export function applyLocations(db: AppDatabase, list: LocationView[], aheadMs = 0) {
  const listed = list.map(({ userId }) => userId);
  db.delete(friendLocations)
    .where(not(oneOf(friendLocations.userId, listed)))
    .run();
  writeLocations(db, list, aheadMs);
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

/**
 * By this phone's clock. The sharer's own may be hours off, so their time counts only as far as a position can have
 * waited on its way to the service.
 */
export function locationTimes(recordedAt: number, receivedAt: number, aheadMs: number) {
  const earliest = receivedAt - LONGEST_WAIT_MS;
  const seenAt = Math.min(Math.max(recordedAt, earliest), receivedAt + CLOCK_SLACK_MS);
  return { recordedAt: seenAt + aheadMs, receivedAt: receivedAt + aheadMs };
}

function writeLocations(db: AppDatabase, list: LocationView[], aheadMs: number) {
  const rows = list.map((location) => ({
    ...location,
    ...locationTimes(msOr(location.recordedAt), msOr(location.receivedAt), aheadMs),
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
