import { and, eq, max, sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { forgetNotes, note, noted, notesUnder } from "../db/notes";
import { identityKeys, senderKeys } from "../db/schema/encryption";

// In `kv`, by user.
export const VERIFIED_KEY = "e2ee.verified.";
/** The identity key of the last sync, where another one has taken its place since. */
const REPLACED_KEY = "e2ee.replaced.";
/** Something came under another identity than the compared one. */
export const UNCOMPARED_USE = "e2ee.uncomparedUse.";

/**
 * Remembers the identity key that a user was seen with; every road that learns one ends here. True when it
 * replaces another: the new key is unverified, and the person here gets to see the change.
 */
export function pinIdentity(db: AppDatabase, userId: string, identityKey: string): boolean {
  const isUser = eq(identityKeys.userId, userId);
  const pinned = db.select({ key: identityKeys.identityKey }).from(identityKeys).where(isUser).get();
  const now = Date.now();
  if (!pinned) {
    db.insert(identityKeys).values({ userId, identityKey, firstSeenAt: now }).onConflictDoNothing().run();
    return false;
  }
  if (pinned.key === identityKey) return false;
  const changedAt = Math.max(now, lastSealing(db) + 1);
  // Else the service could put words into somebody's mouth with a key that it shows for a moment, and nobody is told.
  const isComparedAgain =
    identityKey === verifiedKeyOf(db, userId) && noted(db, UNCOMPARED_USE + userId) === null;
  // An earlier change may have been noticed while the phone's clock was ahead.
  const seen = isComparedAgain
    ? { verifiedAt: now, noticedAt: changedAt }
    : { verifiedAt: null, noticedAt: null };
  db.update(identityKeys)
    .set({ identityKey, changedAt, ...seen })
    .where(isUser)
    .run();
  if (replacedIdentityOf(db, userId) === null) note(db, REPLACED_KEY + userId, pinned.key);
  return true;
}

/** The key that was compared. It outlives a change, which is how the change is known. */
export function verifiedKeyOf(db: AppDatabase, userId: string): string | null {
  return noted(db, VERIFIED_KEY + userId);
}

/** With it, sender keys may be signed that still wait at the service. */
export function replacedIdentityOf(db: AppDatabase, userId: string): string | null {
  return noted(db, REPLACED_KEY + userId);
}

/** After a sync: nothing from before waits any more. */
export function forgetReplacedIdentities(db: AppDatabase) {
  const replaced = [...notesUnder(db, REPLACED_KEY).keys()];
  forgetNotes(db, ...replaced.map((userId) => REPLACED_KEY + userId));
}

/** Whoever takes in a person's keys says which identity key has signed them. */
export function noteUse(db: AppDatabase, userId: string, identityKey: string) {
  const compared = verifiedKeyOf(db, userId);
  if (compared === null || compared === identityKey) return;
  note(db, UNCOMPARED_USE + userId, identityKey);
  // The compared one may be back already, and what was signed with the other come late.
  db.update(identityKeys)
    .set({ verifiedAt: null, noticedAt: null })
    .where(and(eq(identityKeys.userId, userId), eq(identityKeys.identityKey, compared)))
    .run();
}

/** Where the phone's clock was put back, what was sealed before a change would else seem to come after it. */
function lastSealing(db: AppDatabase): number {
  const { createdAt, sealedAt } = senderKeys;
  const sealed = sql<number | null>`max(json_extract(${sealedAt}, '$[#-1]'))`;
  const last = db
    .select({ made: max(createdAt), sealed })
    .from(senderKeys)
    .get();
  return Math.max(last?.made ?? 0, last?.sealed ?? 0);
}
