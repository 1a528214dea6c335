import { eq, gte } from "drizzle-orm";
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
    .set({ identityKey, changedAt: now, ...unseen })
    .where(isUser)
    .run();
  // Where the phone's clock was put back, keys made before this seem to come after it, and would be given out.
  db.update(senderKeys)
    .set({ createdAt: now - 1 })
    .where(gte(senderKeys.createdAt, now))
    .run();
  return true;
}
