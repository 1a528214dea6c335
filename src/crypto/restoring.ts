/*
 * Brings sender keys and message marks from a backup into the database without losing what this
 * device knows better. Keys go in as upserts, where a condition decides whether a stored row gives
 * way. Marks are merged into messages that are already stored, and the others are kept in a table
 * of their own until their message comes.
 */
import { and, eq, isNull, lte, ne, or, type SQL, sql } from "drizzle-orm";
import type { SQLiteColumn } from "drizzle-orm/sqlite-core";
import { inBatches, oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { messages } from "../db/schema/chats";
import { restoredMarks, senderKeys } from "../db/schema/encryption";
import { ftsRemove } from "../db/search";
import { writeRows } from "../db/writeRows";
import type { BackedUpKey, BackedUpMark } from "./backupEntries";

export function restoreKeys(db: AppDatabase, keys: BackedUpKey[]) {
  const isSameChain = and(
    eq(senderKeys.senderUserId, incoming(senderKeys.senderUserId)),
    eq(senderKeys.signingPublic, incoming(senderKeys.signingPublic)),
  );
  // A chain can only be walked forward, so the lower base opens more. With 40 stored, a backup
  // from 12 replaces it and one from 60 changes nothing.
  const reachesAsFar = lte(incoming(senderKeys.baseIteration), senderKeys.baseIteration);
  // Somebody else sent a key under that device's name before this restore. What this device made itself stays.
  const isFalseClaim = and(
    ne(senderKeys.senderUserId, incoming(senderKeys.senderUserId)),
    isNull(senderKeys.signingSecret),
  );
  // For new rows only: the update below doesn't set it, so a stored key keeps its own time.
  const createdAt = Date.now();
  inBatches(keys, (batch) =>
    db
      .insert(senderKeys)
      .values(batch.map((key) => ({ ...key, createdAt, backedUp: true })))
      .onConflictDoUpdate({
        target: [senderKeys.conversationId, senderKeys.senderDeviceId, senderKeys.keyId],
        set: {
          senderUserId: incoming(senderKeys.senderUserId),
          baseIteration: incoming(senderKeys.baseIteration),
          baseChainKey: incoming(senderKeys.baseChainKey),
          signingPublic: incoming(senderKeys.signingPublic),
          backedUp: true,
        },
        setWhere: or(and(isSameChain, reachesAsFar), isFalseClaim),
      })
      .run(),
  );
}

/** Marks of messages that aren't here yet wait for them. */
export function restoreMarks(db: AppDatabase, marks: BackedUpMark[]) {
  const ids = marks.map((mark) => mark.messageId);
  const stored = db.select().from(messages).where(oneOf(messages.id, ids)).all();
  const messageById = new Map(stored.map((message) => [message.id, message]));

  const waiting: BackedUpMark[] = [];
  for (const mark of marks) {
    const message = messageById.get(mark.messageId);
    // A mark with neither star nor hiding would change nothing later, so it isn't kept.
    if (message) restoreMark(db, message, mark);
    else if (mark.starredAt !== null || mark.hidden) waiting.push(mark);
  }
  writeRows(db, restoredMarks, waiting, { key: ["messageId"] });
}

function restoreMark(db: AppDatabase, message: typeof messages.$inferSelect, mark: BackedUpMark) {
  // A mark that still waits for its upload is newer than the backup.
  const starredAt = message.marksBackedUp ? mark.starredAt : message.starredAt;
  // Hiding adds up: a backup can hide a message but not bring back one hidden here.
  const hiddenLocally = message.hiddenLocally || mark.hidden;
  if (starredAt === message.starredAt && hiddenLocally === message.hiddenLocally) return;
  db.update(messages).set({ starredAt, hiddenLocally }).where(eq(messages.id, message.id)).run();
  if (hiddenLocally) ftsRemove(db, message.id);
}

/** In an insert that meets a stored row: the value of the new one. */
function incoming(column: SQLiteColumn): SQL {
  // In an upsert, SQLite calls the row that was refused `excluded`, while a plain column means the
  // stored one.
  return sql.raw(`excluded.${column.name}`);
}
