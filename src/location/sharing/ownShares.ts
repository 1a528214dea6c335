import { and, eq, isNull, ne, or } from "drizzle-orm";
import { useAuthStore } from "../../auth/authStore";
import { isSealed } from "../../crypto/sealedChats";
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { liveShares, ownShares } from "../../db/schema/places";
import { inOrder } from "../../foundation/inOrder";
import { maybeEngine } from "../../sync/engineInUse";
import { type OwnShare, sharesHere } from "../shareQueries";
import {
  clearShareWindow,
  isOver,
  lastShareEnd,
  type SealedShare,
  type ShareWindow,
  saveShareWindow,
} from "./shareWindow";

/** The `until` of a share that was stopped. */
export const STOPPED = 0;

const queues = new Map<string, ReturnType<typeof inOrder>>();
/** How often each chat's share was stopped. A press on "Stop" waits for nothing, and what was begun before it is void. */
const stops = new Map<string, number>();
/** How often everything was stopped, also where nothing had begun yet. */
let departures = 0;
/** Where the last press on this device went on with a share that the person saw already. */
const changes = new Set<string>();

/**
 * For whatever asks the service about the share of one chat: of two requests side by side, each would take the other's
 * key for an old one.
 */
export function inChatsTurn<Result>(conversationId: string, work: () => Promise<Result>): Promise<Result> {
  const queue = queues.get(conversationId) ?? inOrder();
  queues.set(conversationId, queue);
  return queue(work);
}

export function ownShareIn(db: AppDatabase, conversationId: string): OwnShare | undefined {
  return db.select().from(ownShares).where(eq(ownShares.conversationId, conversationId)).get();
}

/** As the service has it, from whichever of the person's devices. */
export function listedShare(db: AppDatabase, userId: string, conversationId: string) {
  const isIt = and(eq(liveShares.userId, userId), eq(liveShares.conversationId, conversationId));
  return db.select().from(liveShares).where(isIt).get();
}

export function keepOwnShare(db: AppDatabase, share: OwnShare) {
  db.insert(ownShares)
    .values(share)
    .onConflictDoUpdate({ target: ownShares.conversationId, set: share })
    .run();
}

/** After a wait: it may have been stopped meanwhile, or be another account's phone by now. Then nothing changes. */
export function changeOwnShare(db: AppDatabase, conversationId: string, changes: Partial<OwnShare>) {
  const isWanted = or(isNull(ownShares.until), ne(ownShares.until, STOPPED));
  db.update(ownShares)
    .set(changes)
    .where(and(eq(ownShares.conversationId, conversationId), isWanted))
    .run();
}

export function dropOwnShare(db: AppDatabase, conversationId: string) {
  db.delete(ownShares).where(eq(ownShares.conversationId, conversationId)).run();
}

/** From now on nothing is sent for it, whatever the service knows. */
export function noteStop(
  db: AppDatabase,
  userId: string,
  conversationId: string,
  // Another device may have taken it over by now, of which this one has yet to hear.
  pressedAt = maybeEngine()?.serverNow() ?? Date.now(),
) {
  stops.set(conversationId, (stops.get(conversationId) ?? 0) + 1);
  changes.delete(conversationId);
  const own = ownShareIn(db, conversationId) ?? newShare(userId, conversationId);
  const listed = listedShare(db, userId, conversationId);
  const startedAt = Math.max(pressedAt, own.startedAt ?? 0, listed?.startedAt ?? 0);
  keepOwnShare(db, { ...own, startedAt, until: STOPPED, isSettled: false });
}

export function noteStart(conversationId: string, isChange: boolean) {
  if (isChange) changes.add(conversationId);
  else changes.delete(conversationId);
}

/**
 * The service says that it is over. What is still on its way from here would begin it anew, or has done so already. Only
 * after a stop and a start on this device that is late news of the earlier share.
 */
export function noteEnd(db: AppDatabase, userId: string, conversationId: string) {
  const own = ownShareIn(db, conversationId);
  const isAskedFor = own && !own.isSettled && isWanted(db, own);
  // Pressed by nobody here: what another device has begun since goes on.
  if (isAskedFor || changes.has(conversationId)) noteStop(db, userId, conversationId, 0);
}

/** Answers whether the share has been stopped since this call. */
export function watchStops(conversationId: string): () => boolean {
  const before = [stops.get(conversationId), departures];
  return () => stops.get(conversationId) !== before[0] || departures !== before[1];
}

/** Whoever leaves the account wants nothing of what is still on its way. */
export function voidAllPresses() {
  departures++;
}

/** One that nobody has asked for yet. */
export function newShare(userId: string, conversationId: string): OwnShare {
  const { deviceId } = useAuthStore.getState();
  const nothing = { until: STOPPED, isSettled: false, startedAt: null, isPlain: false, key: null };
  return { conversationId, userId, deviceId, ...nothing };
}

/** The task that runs without the app then knows what the database says. */
export async function refreshShareWindow(db: AppDatabase, meId: string) {
  const window = shareWindowOf(db, meId, useAuthStore.getState().deviceId);
  await (window ? saveShareWindow(window) : clearShareWindow());
}

/** Null while this device shares nothing. */
export function shareWindowOf(
  db: AppDatabase,
  userId: string,
  deviceId: string | null,
  now = Date.now(),
): Omit<ShareWindow, "savedAt"> | null {
  const shares = sharesHere(db, userId, deviceId, now);
  if (shares.length === 0) return null;
  const sealed: SealedShare[] = [];
  const plainEnds: (number | null)[] = [];
  for (const { conversationId, until, isPlain, key } of shares) {
    if (key && deviceId) {
      const { keyId, key: secret, signingPublic, signingSecret } = key;
      sealed.push({ ...{ conversationId, keyId, key: secret, signingPublic, signingSecret, until } });
    } else if (isPlain && !isSealed(db, conversationId)) {
      plainEnds.push(until);
    }
    // Else nothing goes out until there is a key.
  }
  const until = lastShareEnd(shares.map((share) => share.until));
  const plainUntil = lastShareEnd(plainEnds);
  const plain = plainEnds.length > 0;
  return {
    ...{ until, plain, sealed, userId },
    ...(plain && plainUntil !== until && { plainUntil }),
    ...(deviceId && { deviceId }),
  };
}

/** Whoever has left a chat must share anew after coming back. */
export function isWanted(db: AppDatabase, { conversationId, until }: OwnShare, now = Date.now()): boolean {
  return !isOver(until, now) && getConversation(db, conversationId)?.left === false;
}
