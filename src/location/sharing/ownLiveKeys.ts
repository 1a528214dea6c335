import { and, desc, eq, isNotNull } from "drizzle-orm";
import { plans, refreshEncryptionState } from "../../crypto/core";
import { E2eeError } from "../../crypto/e2eeError";
import { isAccountKeyless } from "../../crypto/e2eeStore";
import { sharesFor } from "../../crypto/itemKeyExchange";
import { type ItemScope, newItemKey, type OwnItemKey, receivedFrom } from "../../crypto/itemKeys";
import type { MemberDevice } from "../../crypto/keyRights";
import { fromB64, toB64 } from "../../crypto/primitives";
import { isSealed, wereKeysHere } from "../../crypto/sealedChats";
import { type E2eeSession, e2eeSession } from "../../crypto/session";
import type { AppDatabase } from "../../db/handle";
import { liveKeys } from "../../db/schema/encryption";
import { ApiError, apiFetch } from "../../foundation/api";
import { msg } from "../../foundation/i18n";
import { inOrder } from "../../foundation/inOrder";
import type { ItemKeyShare } from "../../model/itemKeys";
import { LIMITS } from "../../model/limits";
import type { LiveKeysResponse, StartLiveShareRequest } from "../../model/location";
import { mySharesHere } from "../shareQueries";
import { forbidPlain, isPlainShare } from "./plainShares";
import { lastShareEnd, type SealedShare, type ShareWindow } from "./shareWindow";

/** The service asks again and again, and all devices of a chat may come at once. */
const REFRESH_PAUSE_MS = 10_000;

const NO_KEYS = msg("Set up encryption to share your location in this chat");
const NO_PLAN = msg("Could not load the keys of this chat; try again");

interface SealedStart {
  key: OwnItemKey;
  request: NonNullable<StartLiveShareRequest["sealed"]>;
  /** Shares that didn't fit into the request. */
  rest: ItemKeyShare[];
}

const queues = new Map<string, ReturnType<typeof inOrder>>();
const lastRefreshAt = new Map<string, number>();

/** Whatever changes the key or the share of one chat. Two at a time would each take the other's key for an old one. */
export function inChatsTurn<Result>(conversationId: string, work: () => Promise<Result>): Promise<Result> {
  const queue = queues.get(conversationId) ?? inOrder();
  queues.set(conversationId, queue);
  return queue(work);
}

/** Null for a chat in which positions go in the clear. Stores and sends nothing. */
export async function sealForShare(db: AppDatabase, conversationId: string): Promise<SealedStart | null> {
  const session = e2eeSession();
  if (!session) {
    if (isAccountKeyless() && !wereKeysHere(db) && !isSealed(db, conversationId)) return null;
    throw new E2eeError("no-keys", NO_KEYS);
  }
  // In a chat that is sealed the service's word doesn't count: it could have everybody's places told that way.
  if (!isSealed(db, conversationId)) {
    const state = await fetchOrNone(conversationId);
    if (!state?.sealable) return null;
  }
  const devices = await planIn(session, conversationId);
  if (!devices) throw new Error(NO_PLAN);
  if (devices === "clear") return null;
  const key = newItemKey();
  const keys = sharesFor(scopeOf(session, conversationId), receivedFrom(key), session, devices);
  const { MAX_KEY_SHARES } = LIMITS;
  const request = { keyId: key.keyId, keys: keys.slice(0, MAX_KEY_SHARES) };
  return { key, request, rest: keys.slice(MAX_KEY_SHARES) };
}

export function keepOwnLiveKey(db: AppDatabase, userId: string, conversationId: string, key: OwnItemKey) {
  db.transaction((tx) => {
    forgetOwnLiveKeys(tx, userId, conversationId);
    tx.insert(liveKeys)
      .values({
        ...{ userId, conversationId, keyId: key.keyId, key: toB64(key.key) },
        signingPublic: toB64(key.signing.publicKey),
        signingSecret: toB64(key.signing.secretKey),
        createdAt: Date.now(),
      })
      .run();
  });
}

export function forgetOwnLiveKeys(db: AppDatabase, userId: string, conversationId: string) {
  db.delete(liveKeys)
    .where(and(eq(liveKeys.userId, userId), eq(liveKeys.conversationId, conversationId)))
    .run();
}

export function ownLiveKey(db: AppDatabase, userId: string, conversationId: string): OwnItemKey | null {
  const row = ownRow(db, userId, conversationId);
  if (!row) return null;
  const signing = { publicKey: fromB64(row.signingPublic), secretKey: fromB64(row.signingSecret!) };
  return { keyId: row.keyId, key: fromB64(row.key), signing };
}

/** Sends the shares of a key. The service takes so many at a time. */
export async function postKeys(conversationId: string, keyId: string, keys: ItemKeyShare[]) {
  for (let start = 0; start === 0 || start < keys.length; start += LIMITS.MAX_KEY_SHARES) {
    const slice = keys.slice(start, start + LIMITS.MAX_KEY_SHARES);
    await apiFetch(keysPath(conversationId), { method: "POST", body: { keyId, keys: slice } });
  }
}

/**
 * Gives the key of this device's share to the devices of the chat that lack it. Where one that has it is gone, or the
 * key itself is, all get a new one.
 */
export function refreshLiveKey(
  db: AppDatabase,
  conversationId: string,
): Promise<"unchanged" | "gone" | "replaced" | "shared"> {
  return inChatsTurn(conversationId, async () => {
    const session = e2eeSession();
    if (!session) return "unchanged";
    const { userId, deviceId } = session;
    const isSharing = () =>
      mySharesHere(db, userId, deviceId).some(({ conversation }) => conversation.id === conversationId);
    const own = ownLiveKey(db, userId, conversationId);
    if (!isSharing()) {
      if (!own) return "unchanged";
      forgetOwnLiveKeys(db, userId, conversationId);
      return "gone";
    }
    // One that began in the clear is sealed as well once the chat is.
    const isPlain = isPlainShare(db, conversationId);
    if (isPlain && !isSealed(db, conversationId)) return "unchanged";

    const now = Date.now();
    if (now - (lastRefreshAt.get(conversationId) ?? 0) < REFRESH_PAUSE_MS) return "unchanged";
    lastRefreshAt.set(conversationId, now);

    const state = await apiFetch<LiveKeysResponse>(keysPath(conversationId));
    const devices = await planIn(session, conversationId);
    // The share may have ended on another device meanwhile.
    if (!devices || devices === "clear" || e2eeSession() !== session || !isSharing()) return "unchanged";

    const scope = scopeOf(session, conversationId);
    const sharesOf = (key: OwnItemKey, receivers: MemberDevice[]) =>
      sharesFor(scope, receivedFrom(key), session, receivers);
    const present = new Set(devices.map((device) => device.deviceId));
    const hasLeft = state.holders.some((holder) => !present.has(holder.deviceId));
    if (!own || state.keyId !== own.keyId || hasLeft) {
      const key = newItemKey();
      await postKeys(conversationId, key.keyId, sharesOf(key, devices));
      if (e2eeSession() !== session) return "unchanged";
      db.transaction((tx) => {
        keepOwnLiveKey(tx, userId, conversationId, key);
        forbidPlain(tx, conversationId);
      });
      return "replaced";
    }
    const holders = new Set(state.holders.map((holder) => holder.deviceId));
    const missing = sharesOf(
      own,
      devices.filter((device) => !holders.has(device.deviceId)),
    );
    if (missing.length === 0) return "unchanged";
    await postKeys(conversationId, own.keyId, missing);
    return "shared";
  });
}

/** Of all chats in which this device shares, or has a key left over. */
export async function refreshLiveKeys(
  db: AppDatabase,
  log: (message: string, detail?: unknown) => void = () => {},
  now = Date.now(),
) {
  const session = e2eeSession();
  if (!session) return;
  const { userId, deviceId } = session;
  const withKeys = db
    .selectDistinct({ id: liveKeys.conversationId })
    .from(liveKeys)
    .where(and(eq(liveKeys.userId, userId), isNotNull(liveKeys.signingSecret)))
    .all();
  const shared = mySharesHere(db, userId, deviceId, now).map(({ conversation }) => conversation);
  for (const id of new Set([...withKeys, ...shared].map((chat) => chat.id))) {
    try {
      await refreshLiveKey(db, id);
    } catch (error) {
      log("could not bring a live location key up to date", String(error));
    }
  }
}

/** Null while this device shares nothing. */
export function shareWindowOf(
  db: AppDatabase,
  userId: string,
  deviceId: string | null,
  now = Date.now(),
): Omit<ShareWindow, "savedAt"> | null {
  const shares = mySharesHere(db, userId, deviceId, now).map(({ share }) => share);
  if (shares.length === 0) return null;
  const sealed: SealedShare[] = [];
  const plainEnds: (number | null)[] = [];
  for (const { conversationId, expiresAt: until } of shares) {
    const row = ownRow(db, userId, conversationId);
    if (isPlainShare(db, conversationId)) {
      plainEnds.push(until);
    } else if (row && deviceId) {
      const { keyId, key, signingPublic, signingSecret } = row;
      sealed.push({ ...{ conversationId, keyId, key, signingPublic, until }, signingSecret: signingSecret! });
    }
    // Else its key is lost. Nothing goes out until there is a new one.
  }
  const until = lastShareEnd(shares.map(({ expiresAt }) => expiresAt));
  const plainUntil = lastShareEnd(plainEnds);
  const plain = plainEnds.length > 0;
  return {
    ...{ until, plain, sealed, userId },
    ...(plain && plainUntil !== until && { plainUntil }),
    ...(deviceId && { deviceId }),
  };
}

export function resetLiveKeyRefreshes() {
  lastRefreshAt.clear();
}

/** Undefined without the keys of the chat, "clear" where nothing is sealed. The person's own devices do without. */
async function planIn({ userId }: E2eeSession, conversationId: string) {
  await refreshEncryptionState(conversationId);
  const plan = plans.get(conversationId);
  if (!plan) return undefined;
  return plan.encrypt ? plan.devices.filter((device) => device.userId !== userId) : "clear";
}

function ownRow(db: AppDatabase, userId: string, conversationId: string) {
  return db
    .select()
    .from(liveKeys)
    .where(
      and(
        eq(liveKeys.userId, userId),
        eq(liveKeys.conversationId, conversationId),
        isNotNull(liveKeys.signingSecret),
      ),
    )
    .orderBy(desc(liveKeys.createdAt))
    .get();
}

function scopeOf({ userId }: E2eeSession, conversationId: string): ItemScope {
  return { kind: "location", id: conversationId, userId };
}

function keysPath(conversationId: string) {
  return `/conversations/${conversationId}/live-location/keys`;
}

/** Older services know no sealed positions. */
async function fetchOrNone(conversationId: string): Promise<LiveKeysResponse | null> {
  try {
    return await apiFetch<LiveKeysResponse>(keysPath(conversationId));
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null;
    throw error;
  }
}
