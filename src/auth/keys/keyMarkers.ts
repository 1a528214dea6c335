import { KEYS_IN_DATABASE } from "../../crypto/sealedChats";
import { db } from "../../db/connection";
import { note, noted } from "../../db/notes";

/**
 * What an interrupted set-up or restore leaves in the database, for the next key check to take up:
 * - `SETUP_PENDING`: new keys may not have reached the service yet. Holds the identity key that the service
 *   showed when they were made, or `NO_IDENTITY`.
 * - `RESTORE_PENDING`: a restore from the backup has begun and not ended.
 * - `KEYS_IN_DATABASE`: the device whose sender keys the database holds.
 * - `BACKUP_OPENS`: the identity key that the recovery phrase was seen to open the backup for.
 */
export const SETUP_PENDING = "e2ee.setupPending";
export const RESTORE_PENDING = "e2ee.restorePending";
export const BACKUP_OPENS = "e2ee.backupOpens";
export const NO_IDENTITY = "none";

interface KeyOwner {
  userId: string;
  deviceId: string;
}

/** Also after the database was reset, or the keys moved to a new device id. */
export function isRestoreDue(session: KeyOwner): boolean {
  return noted(db, RESTORE_PENDING) !== null || noted(db, KEYS_IN_DATABASE) !== ownerText(session);
}

export function noteKeysInDatabase(session: KeyOwner) {
  note(db, KEYS_IN_DATABASE, ownerText(session));
}

function ownerText({ userId, deviceId }: KeyOwner) {
  return `${userId}:${deviceId}`;
}
