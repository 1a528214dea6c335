import { plans, refreshEncryptionState } from "../../crypto/core";
import { E2eeError } from "../../crypto/e2eeError";
import { isAccountKeyless } from "../../crypto/e2eeStore";
import { sharesFor } from "../../crypto/itemKeyExchange";
import { type ItemScope, newItemKey, receivedFrom } from "../../crypto/itemKeys";
import { hasNewerReaders, lastReplacement, type MemberDevice, peopleIn } from "../../crypto/keyRights";
import { fromB64, toB64 } from "../../crypto/primitives";
import { timeInChat } from "../../crypto/readers";
import { isSealed, wereKeysHere } from "../../crypto/sealedChats";
import { sealsHere } from "../../crypto/sealsHere";
import { type E2eeSession, e2eeSession } from "../../crypto/session";
import type { AppDatabase } from "../../db/handle";
import { listBlockedUsers } from "../../db/peopleQueries";
import type { LiveKey } from "../../db/schema/places";
import { ApiError, apiFetch } from "../../foundation/api";
import { msg } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import type { ItemKeyShare } from "../../model/itemKeys";
import { LIMITS } from "../../model/limits";
import type { LiveKeysResponse } from "../../model/location";
import type { OwnShare } from "../shareQueries";

const NO_KEYS = msg("Set up encryption to share your location in this chat");
const NO_PLAN = msg("Could not load the keys of this chat; try again");

/** A key with all that its readers need. */
export interface NewLiveKey {
  key: LiveKey;
  shares: ItemKeyShare[];
}

/** Null for a chat in which positions go in the clear. Stores and sends nothing. */
export async function sealForShare(db: AppDatabase, conversationId: string): Promise<NewLiveKey | null> {
  const session = e2eeSession();
  if (!session) {
    if (isAccountKeyless() && !wereKeysHere(db) && !isSealed(db, conversationId)) return null;
    throw new E2eeError("no-keys", NO_KEYS);
  }
  // Where messages are sealed the service's word doesn't count: it could have everybody's places told that way.
  if (!sealsHere(db, conversationId, session.userId)) {
    const state = await keyStateOrNone(conversationId);
    if (!state?.sealable) return null;
  }
  const devices = await readersIn(db, session, conversationId);
  if (!devices) throw new Error(NO_PLAN);
  return devices === "clear" ? null : newLiveKey(db, session, conversationId, devices);
}

/**
 * Whether people have come, left or got another identity since its key was made: then it opens more than they may
 * see, or for more people.
 */
export function needsNewKey(db: AppDatabase, { conversationId, userId, isPlain, key }: OwnShare): boolean {
  if (!key) return !isPlain || isSealed(db, conversationId);
  const people = watchersIn(db, conversationId, userId);
  const isSame = people.length === key.people.length && people.every((id) => key.people.includes(id));
  return !isSame || hasNewerReaders(db, conversationId, userId, key.madeAt);
}

export async function fetchKeyState(conversationId: string, token?: string): Promise<LiveKeysResponse> {
  return ourAnswer(await apiFetch<LiveKeysResponse>(keysPath(conversationId), { token }), "holders");
}

/** Undefined without the keys of the chat, "clear" where nothing is sealed. The person's own devices do without. */
export async function readersIn(db: AppDatabase, { userId }: E2eeSession, conversationId: string) {
  await refreshEncryptionState(conversationId);
  const plan = plans.get(conversationId);
  if (!plan) return undefined;
  if (!plan.encrypt) return "clear";
  const others = watchersIn(db, conversationId, userId).filter((id) => id !== userId);
  return plan.devices.filter((device) => others.includes(device.userId));
}

export function newLiveKey(
  db: AppDatabase,
  session: E2eeSession,
  conversationId: string,
  devices: MemberDevice[],
): NewLiveKey {
  const made = newItemKey();
  const shares = sharesFor(scopeOf(session, conversationId), receivedFrom(made), session, devices);
  const people = watchersIn(db, conversationId, session.userId);
  const key = {
    // Never before these people came, or a clock that was put back would call for new keys for hours.
    madeAt: Math.max(timeInChat(db, conversationId), lastReplacement(db, people)),
    people,
    devices: shares.map(({ to }) => to),
    keyId: made.keyId,
    key: toB64(made.key),
    signingPublic: toB64(made.signing.publicKey),
    signingSecret: toB64(made.signing.secretKey),
  };
  return { key, shares };
}

export function sharesOf(
  { keyId, key, signingPublic }: LiveKey,
  session: E2eeSession,
  conversationId: string,
  devices: MemberDevice[],
) {
  const received = { keyId, key: fromB64(key), signingPublic: fromB64(signingPublic) };
  return sharesFor(scopeOf(session, conversationId), received, session, devices);
}

/** Sends the shares of a key. The service takes so many at a time. */
export async function postKeys(conversationId: string, keyId: string, keys: ItemKeyShare[]) {
  for (let start = 0; start === 0 || start < keys.length; start += LIMITS.MAX_KEY_SHARES) {
    const slice = keys.slice(start, start + LIMITS.MAX_KEY_SHARES);
    await apiFetch(keysPath(conversationId), { method: "POST", body: { keyId, keys: slice } });
  }
}

/** The service hides people whom a block parts from each other. The key doesn't rely on that. */
function watchersIn(db: AppDatabase, conversationId: string, ownUserId: string): string[] {
  const blocked = listBlockedUsers(db).map(({ id }) => id);
  return peopleIn(db, conversationId, ownUserId).filter((id) => !blocked.includes(id));
}

function scopeOf({ userId }: E2eeSession, conversationId: string): ItemScope {
  return { kind: "location", id: conversationId, userId };
}

function keysPath(conversationId: string) {
  return `/conversations/${conversationId}/live-location/keys`;
}

/** Older services know no sealed positions. */
async function keyStateOrNone(conversationId: string): Promise<LiveKeysResponse | null> {
  try {
    return await fetchKeyState(conversationId);
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null;
    throw error;
  }
}
