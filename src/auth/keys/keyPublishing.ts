import {
  holdBackups,
  receiveEarlyShares,
  restoreFromBackup,
  retryUndecryptable,
  uploadBackup,
} from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { markAllForBackup } from "../../crypto/keyBackup";
import { certifyDevice } from "../../crypto/keyShares";
import { fromB64, toB64 } from "../../crypto/primitives";
import { openBackup, sealBackup } from "../../crypto/recovery";
import type { E2eeSession } from "../../crypto/session";
import { db } from "../../db/connection";
import { forgetNotes } from "../../db/notes";
import { api } from "../../foundation/endpoints";
import { isJsonObject } from "../../model/json";
import type { BackupItem, KeyBackupPage } from "../../model/keys";
import { maybeEngine } from "../../sync/engineInUse";
import { noteKeysInDatabase, RESTORE_PENDING, SETUP_PENDING } from "./keyMarkers";
import type { KeyOwner } from "./keyOwner";

// Steps that the key check, the set-up and the restore have in common.

/** The kind of the backup item that holds the identity key. */
const IDENTITY = "identity";

/** Doing it again with the same session changes nothing, so an interrupted one is simply repeated. */
export async function publishKeys(owner: KeyOwner, session: E2eeSession) {
  await owner.after(api.keys.publishIdentity(toB64(session.identity.publicKey)));
  await putIdentityBackup(owner, session);
  await publishDevice(owner, session);
  markAllForBackup(db);
  noteKeysInDatabase(session);
  forgetNotes(db, SETUP_PENDING);
}

export async function publishDevice(owner: KeyOwner, session: E2eeSession) {
  const { userId, deviceId, identity, device } = session;
  const signature = certifyDevice(identity, userId, deviceId, device.publicKey);
  await owner.after(api.keys.publishDevice({ publicKey: toB64(device.publicKey), signature }));
}

/** What a new device needs beside the recovery phrase. */
export async function putIdentityBackup(owner: KeyOwner, session: E2eeSession) {
  const record = { s: toB64(session.identity.secretKey) };
  const identity = sealBackup(session.recoveryKey, IDENTITY, session.userId, record);
  await owner.after(api.keys.putBackup({ identity }));
}

/** The secret half of the identity key, or null when the item was sealed for another phrase. */
export function identityIn(
  item: BackupItem | null,
  { userId, recoveryKey }: Pick<E2eeSession, "userId" | "recoveryKey">,
): Uint8Array | null {
  try {
    const record = item && openBackup(recoveryKey, IDENTITY, userId, item);
    return isJsonObject(record) && typeof record.s === "string" ? fromB64(record.s) : null;
  } catch {
    return null;
  }
}

/** With `RESTORE_PENDING` set before: when this doesn't reach its end, the next key check begins it anew. */
export async function restoreSenderKeys(owner: KeyOwner, session: E2eeSession, firstPage?: KeyBackupPage) {
  await owner.after(restoreFromBackup(db, session, firstPage));
  noteKeysInDatabase(session);
  forgetNotes(db, RESTORE_PENDING);
}

/** From here on messages are sealed and opened. */
export function goReady(owner: KeyOwner) {
  holdBackups(false); // a check may have held them for a restore that is done now
  useE2eeStore.getState().setStatus("ready");
  void afterReady(owner);
}

/** Takes up what had to wait for the keys. What fails here is tried again as shares, messages and changes come. */
export async function afterReady(owner: KeyOwner) {
  maybeEngine()?.retryNow();
  for (const step of [receiveEarlyShares, () => retryUndecryptable(db), uploadBackup]) {
    if (!owner.isCurrent()) return;
    try {
      await step();
    } catch {
      // The next step doesn't need this one.
    }
  }
}
