import { eq, max, sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { identityKeys, senderKeys } from "../db/schema/encryption";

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
  // An earlier change may have been noticed while the phone's clock was ahead.
  const unseen = { verifiedAt: null, noticedAt: null };
  db.update(identityKeys)
    .set({ identityKey, changedAt: Math.max(now, lastSealing(db) + 1), ...unseen })
    .where(isUser)
    .run();
  return true;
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
