import { and, asc, eq, isNull, ne, sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { forgetNotes, note } from "../db/notes";
import { conversationMembers } from "../db/schema/chats";
import { identityKeys } from "../db/schema/encryption";
import { kv } from "../db/schema/queues";
import { api } from "../foundation/endpoints";
import { pinIdentity, UNCOMPARED_USE, VERIFIED_KEY, verifiedKeyOf } from "./identityPins";
import { e2eeSession } from "./session";

type PinnedIdentity = typeof identityKeys.$inferSelect;

/** The identity key that this device knows for a user, with what became of it. */
export function identityOf(db: AppDatabase, userId: string): PinnedIdentity | null {
  return db.select().from(identityKeys).where(eq(identityKeys.userId, userId)).get() ?? null;
}

export async function refreshIdentity(db: AppDatabase, userId: string) {
  const session = e2eeSession();
  const { identityKey } = await api.keys.user(userId);
  // Signed out meanwhile: nothing of the account may come back.
  if (identityKey && e2eeSession() === session) pinIdentity(db, userId, identityKey);
}

/**
 * Says whether it was done. It is refused when the pinned key is no longer the one that was shown to the person
 * who compared it.
 */
export function setVerified(
  db: AppDatabase,
  userId: string,
  isVerified: boolean,
  shownKey?: string,
): boolean {
  if (!isVerified) {
    db.transaction((tx) => {
      tx.update(identityKeys).set({ verifiedAt: null }).where(eq(identityKeys.userId, userId)).run();
      forgetVerifiedKey(tx, userId);
    });
    return true;
  }

  const pinned = identityOf(db, userId);
  if (!pinned || (shownKey !== undefined && shownKey !== pinned.identityKey)) return false;
  const now = Date.now();
  db.transaction((tx) => {
    tx.update(identityKeys)
      .set({ verifiedAt: now, noticedAt: now })
      .where(eq(identityKeys.userId, userId))
      .run();
    note(tx, VERIFIED_KEY + userId, pinned.identityKey);
    forgetNotes(tx, UNCOMPARED_USE + userId);
  });
  return true;
}

export function markNoticed(db: AppDatabase, userId: string) {
  const noticedAt = sql`max(${Date.now()}, coalesce(${identityKeys.changedAt}, 0))`;
  db.update(identityKeys).set({ noticedAt }).where(eq(identityKeys.userId, userId)).run();
}

/** Whether to tell the person that this contact's key changed. */
export function changeToNotice(identity: PinnedIdentity | null): boolean {
  if (!identity?.changedAt || identity.verifiedAt) return false;
  return identity.noticedAt === null || identity.noticedAt < identity.changedAt;
}

/** A verified contact has another key now, and gets nothing sealed until the person decides. */
export function verifiedChange(db: AppDatabase, userId: string): boolean {
  const verifiedKey = verifiedKeyOf(db, userId);
  if (verifiedKey === null) return false;
  const pinned = identityOf(db, userId);
  return pinned !== null && pinned.identityKey !== verifiedKey;
}

/** The members of a chat for whom `verifiedChange` holds. */
export function verifiedChangesIn(db: AppDatabase, conversationId: string, ownUserId: string): string[] {
  const { userId } = conversationMembers;
  return db
    .select({ userId })
    .from(conversationMembers)
    .innerJoin(identityKeys, eq(identityKeys.userId, userId))
    .innerJoin(kv, eq(kv.key, sql`${VERIFIED_KEY} || ${userId}`))
    .where(
      and(
        eq(conversationMembers.conversationId, conversationId),
        isNull(conversationMembers.leftAt),
        ne(userId, ownUserId),
        ne(kv.value, identityKeys.identityKey),
      ),
    )
    .orderBy(asc(userId))
    .all()
    .map((member) => member.userId);
}

/** The contact is simply unverified from now on. */
export function acceptChange(db: AppDatabase, userId: string) {
  db.transaction((tx) => {
    forgetVerifiedKey(tx, userId);
    markNoticed(tx, userId);
  });
}

function forgetVerifiedKey(db: AppDatabase, userId: string) {
  forgetNotes(db, VERIFIED_KEY + userId);
}
