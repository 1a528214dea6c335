import { and, eq, exists, gt, isNull, or } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { noted } from "../db/notes";
import { conversationMembers, conversations } from "../db/schema/chats";
import { senderKeys } from "../db/schema/encryption";

/** Whether anything was ever sealed in the chat. From then on, nothing leaves for it in the clear. */
export function isSealed(db: AppDatabase, conversationId: string): boolean {
  return encryptedSince(db, conversationId) !== null || hasKeyInUse(db, conversationId);
}

export function encryptedSince(db: AppDatabase, conversationId: string): number | null {
  const chat = db
    .select({ since: conversations.e2eeSince })
    .from(conversations)
    .where(eq(conversations.id, conversationId))
    .get();
  return chat?.since ?? null;
}

/** In `kv`, once the database was used with keys of the account. Names their device. */
export const KEYS_IN_DATABASE = "e2ee.db";

/** Then the account has keys, whatever the service says: what waits here waits for them. */
export function wereKeysHere(db: AppDatabase): boolean {
  return noted(db, KEYS_IN_DATABASE) !== null;
}

/**
 * The service can leave out since when a chat is sealed, above all on a new phone. The keys from the backup tell it
 * as well: nobody makes one but to seal with it. Strangers may send keys for any chat, and theirs prove nothing.
 */
function hasKeyInUse(db: AppDatabase, conversationId: string): boolean {
  const { signingSecret, nextIteration, baseIteration, senderUserId } = senderKeys;
  const isMember = and(
    eq(conversationMembers.conversationId, conversationId),
    eq(conversationMembers.userId, senderUserId),
  );
  const isInUse = and(
    eq(senderKeys.conversationId, conversationId),
    or(isNull(signingSecret), gt(nextIteration, baseIteration)),
    exists(db.select({ id: conversationMembers.userId }).from(conversationMembers).where(isMember)),
  );
  return db.select({ id: senderKeys.keyId }).from(senderKeys).where(isInUse).get() !== undefined;
}
