import { and, eq, ne } from "drizzle-orm";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { openKeyShare } from "../../crypto/itemKeyExchange";
import { openPosition } from "../../crypto/itemKeys";
import { fromB64, toB64 } from "../../crypto/primitives";
import { e2eeSession } from "../../crypto/session";
import type { AppDatabase } from "../../db/handle";
import { liveKeys } from "../../db/schema/encryption";
import { friendLocations, liveShares } from "../../db/schema/places";
import { errorText } from "../../foundation/errorText";
import { inOrder } from "../../foundation/inOrder";
import type { ItemKeyShare, SealedItem } from "../../model/itemKeys";
import type { ServerFrame } from "../../model/serverFrames";
import type { LiveShareView } from "../../model/views";
import { locationTimes } from "../../sync/incoming/applyLocations";
import type { FriendLocation } from "../shareQueries";
import { alignShare, alignShares, clockAheadMs } from "./alignShares";
import { noteEnd } from "./ownShares";

interface ListenerOptions {
  db: AppDatabase;
  meId: string;
  log?: (message: string, detail?: unknown) => void;
}

interface SealedPosition {
  userId: string;
  conversationId: string;
  item: SealedItem;
  receivedAt: number;
}

/** A chat on the move sends more positions than eyes can follow, and each costs a signature to check. */
const OPENING_PAUSE_MS = 250;

type Pair = string;

/** The last of each sharer in each chat: it waits for its key, or for its turn. */
const waitingPositions = new Map<Pair, SealedPosition>();
const earlyKeys = new Map<Pair, { userId: string; conversationId: string; share: ItemKeyShare }>();
const keyQueues = new Map<Pair, ReturnType<typeof inOrder>>();
let log: NonNullable<ListenerOptions["log"]> = () => {};

/**
 * Opens what others share on the live connection, and keeps the keys of this device's shares with those who may have
 * them. Attach it after the engine, whose own listener writes the shares, and wipes the positions at each snapshot.
 */
export function attachSealedLocations(
  transport: { onFrame(handler: (frame: ServerFrame) => void): () => void },
  { db, meId, log: logTo }: ListenerOptions,
): () => void {
  log = (message, detail) => logTo?.(`live location: ${message}`, detail);
  const inBackground = (work: Promise<unknown>) => {
    work.catch((error) => log("failed", errorText(error)));
  };
  const opening = paced(() => openWaiting(db), OPENING_PAUSE_MS);

  const receive = (frame: ServerFrame) => {
    switch (frame.type) {
      case "snapshot":
        pruneLiveKeys(db);
        for (const share of frame.liveShares) inBackground(receiveLiveShare(db, meId, share));
        return;
      case "live.share":
        if (frame.userId !== meId) return inBackground(receiveLiveShare(db, meId, frame));
        return inBackground(alignShare(db, meId, frame.conversationId)); // on another device
      case "live.key":
        return inBackground(receiveLiveKey(db, meId, frame.userId, frame.conversationId, frame.key));
      case "location.sealed":
        if (frame.userId === meId) return;
        park({ ...frame, receivedAt: Date.parse(frame.receivedAt) || Date.now() });
        return opening.wake();
      case "location.hidden":
        for (const [pair, { userId }] of waitingPositions) {
          if (userId === frame.userId) waitingPositions.delete(pair);
        }
        return;
      case "live.unshare":
        if (frame.userId !== meId) return forgetLiveKeys(db, frame.userId, frame.conversationId);
        noteEnd(db, meId, frame.conversationId);
        return inBackground(alignShare(db, meId, frame.conversationId));
      case "live.keys.wanted":
        return inBackground(alignShare(db, meId, frame.conversationId));
      case "sync.done":
        return inBackground(alignShares(db, meId, log));
    }
  };

  const stopListening = transport.onFrame((frame) => {
    try {
      receive(frame);
    } catch (error) {
      log("failed to handle a frame", { type: frame.type, error: errorText(error) });
    }
  });
  const stopWatchingKeys = useE2eeStore.subscribe((state, before) => {
    if (state.status === "ready" && before.status !== "ready") inBackground(receiveEarlyKeys(db, meId));
  });
  return () => {
    stopListening();
    stopWatchingKeys();
    opening.stop();
    for (const map of [waitingPositions, earlyKeys, keyQueues]) map.clear();
  };
}

/** Answers whether it was opened and kept. Without its key it waits. */
export function receivePosition(db: AppDatabase, position: SealedPosition): boolean {
  const pair = pairOf(position.userId, position.conversationId);
  const key = receivedKey(db, position);
  if (!key) {
    park(position);
    return false;
  }
  if (waitingPositions.get(pair)?.item === position.item) waitingPositions.delete(pair);
  const { userId, conversationId, item, receivedAt } = position;
  try {
    const { lat, lng, accuracyM, heading, speedMps, recordedAt } = openPosition(
      { conversationId, userId },
      { keyId: key.keyId, key: fromB64(key.key), signingPublic: fromB64(key.signingPublic) },
      item,
    );
    keepNewerLocation(db, {
      ...{ userId, lat, lng, ...locationTimes(Date.parse(recordedAt), receivedAt, clockAheadMs()) },
      accuracyM: accuracyM ?? null,
      heading: heading ?? null,
      speedMps: speedMps ?? null,
    });
    return true;
  } catch (error) {
    log("could not open a position", { userId, error: errorText(error) });
    return false;
  }
}

/** Answers whether the key is in place. */
export function receiveLiveKey(
  db: AppDatabase,
  meId: string,
  userId: string,
  conversationId: string,
  share: ItemKeyShare,
): Promise<boolean> {
  const pair = pairOf(userId, conversationId);
  const queue = keyQueues.get(pair) ?? inOrder();
  keyQueues.set(pair, queue);
  // One after the other: an older key whose maker must be looked up first would replace a newer one.
  return queue(async () => {
    const session = e2eeSession();
    if (!session) {
      earlyKeys.set(pair, { userId, conversationId, share });
      return false;
    }
    if (share.su !== userId || userId === meId) return false;
    if (!storedKey(db, userId, conversationId, share.sk)) {
      const scope = { kind: "location" as const, id: conversationId, userId };
      const key = await openKeyShare(db, session, scope, share);
      // Meanwhile somebody else may have signed in here, or the share may be over.
      if (e2eeSession() !== session || !isShared(db, userId, conversationId)) return false;
      db.transaction((tx) => {
        deleteKeys(tx, userId, conversationId);
        tx.insert(liveKeys)
          .values({
            ...{ userId, conversationId, keyId: key.keyId, createdAt: Date.now() },
            key: toB64(key.key),
            signingPublic: toB64(key.signingPublic),
          })
          .run();
      });
    }
    const waiting = waitingPositions.get(pair);
    if (waiting) receivePosition(db, waiting);
    return true;
  });
}

export async function receiveLiveShare(
  db: AppDatabase,
  meId: string,
  { userId, conversationId, sealed }: Pick<LiveShareView, "userId" | "conversationId" | "sealed">,
) {
  if (userId === meId) return; // once all is in, this device's own is brought in line
  if (!sealed) return forgetLiveKeys(db, userId, conversationId);

  db.delete(liveKeys)
    .where(and(ofPair(userId, conversationId), ne(liveKeys.keyId, sealed.keyId)))
    .run();
  if (sealed.position) {
    const receivedAt = (sealed.positionAt && Date.parse(sealed.positionAt)) || Date.now();
    receivePosition(db, { userId, conversationId, item: sealed.position, receivedAt });
  }
  if (sealed.key) await receiveLiveKey(db, meId, userId, conversationId, sealed.key);
}

export function forgetLiveKeys(db: AppDatabase, userId: string, conversationId: string) {
  const pair = pairOf(userId, conversationId);
  waitingPositions.delete(pair);
  earlyKeys.delete(pair);
  deleteKeys(db, userId, conversationId);
}

/** After a snapshot: keys of shares that are over go. */
export function pruneLiveKeys(db: AppDatabase) {
  const pairs = db
    .selectDistinct({ userId: liveKeys.userId, conversationId: liveKeys.conversationId })
    .from(liveKeys)
    .all();
  for (const { userId, conversationId } of [...pairs, ...waitingPositions.values()]) {
    if (!isShared(db, userId, conversationId)) forgetLiveKeys(db, userId, conversationId);
  }
}

export function keepNewerLocation(db: AppDatabase, row: FriendLocation) {
  const known = db
    .select({ recordedAt: friendLocations.recordedAt })
    .from(friendLocations)
    .where(eq(friendLocations.userId, row.userId))
    .get();
  if (known && known.recordedAt > row.recordedAt) return;
  db.insert(friendLocations)
    .values(row)
    .onConflictDoUpdate({ target: friendLocations.userId, set: row })
    .run();
}

/** One after the other, in the order they came. */
async function receiveEarlyKeys(db: AppDatabase, meId: string) {
  const keys = [...earlyKeys.values()];
  earlyKeys.clear();
  for (const { userId, conversationId, share } of keys) {
    try {
      await receiveLiveKey(db, meId, userId, conversationId, share);
    } catch (error) {
      log("could not open a live location key", errorText(error));
    }
  }
}

function openWaiting(db: AppDatabase) {
  db.transaction((tx) => {
    for (const position of [...waitingPositions.values()]) {
      if (receivedKey(tx, position)) receivePosition(tx, position);
    }
  });
}

function park(position: SealedPosition) {
  const pair = pairOf(position.userId, position.conversationId);
  const parked = waitingPositions.get(pair);
  if (!parked || parked.receivedAt <= position.receivedAt) waitingPositions.set(pair, position);
}

/** Runs the work at once, but not again before the pause is over. */
function paced(work: () => void, pauseMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isWanted = false;
  const run = () => {
    isWanted = false;
    timer = setTimeout(() => {
      timer = undefined;
      if (isWanted) run();
    }, pauseMs);
    work();
  };
  return {
    wake() {
      isWanted = true;
      if (!timer) run();
    },
    stop: () => clearTimeout(timer),
  };
}

function receivedKey(db: AppDatabase, { userId, conversationId, item }: SealedPosition) {
  return storedKey(db, userId, conversationId, item.sk);
}

function storedKey(db: AppDatabase, userId: string, conversationId: string, keyId: string) {
  return db
    .select()
    .from(liveKeys)
    .where(and(ofPair(userId, conversationId), eq(liveKeys.keyId, keyId)))
    .get();
}

function deleteKeys(db: AppDatabase, userId: string, conversationId: string) {
  db.delete(liveKeys).where(ofPair(userId, conversationId)).run();
}

function isShared(db: AppDatabase, userId: string, conversationId: string): boolean {
  const isPair = and(eq(liveShares.userId, userId), eq(liveShares.conversationId, conversationId));
  return db.select({ id: liveShares.userId }).from(liveShares).where(isPair).get() !== undefined;
}

function ofPair(userId: string, conversationId: string) {
  return and(eq(liveKeys.userId, userId), eq(liveKeys.conversationId, conversationId));
}

function pairOf(userId: string, conversationId: string): Pair {
  return `${userId}|${conversationId}`;
}
