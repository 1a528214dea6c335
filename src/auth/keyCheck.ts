import { holdBackups } from "../crypto/core";
import { useE2eeStore } from "../crypto/e2eeStore";
import { markAllForBackup } from "../crypto/keyBackup";
import { agreementKeyPair, toB64 } from "../crypto/primitives";
import {
  clearSession,
  type E2eeSession,
  readStored,
  saveSession,
  sessionFrom,
  setSession,
} from "../crypto/session";
import { db } from "../db/connection";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { MyKeysResponse } from "../model/keys";
import { type KeyAccount, keyAccount } from "./keyAccount";
import {
  dropMarkers,
  isRestoreDue,
  marker,
  NO_IDENTITY,
  noteKeysInDatabase,
  SETUP_PENDING,
} from "./keyMarkers";
import {
  catchUp,
  goReady,
  publishDevice,
  publishIdentityBackup,
  publishKeys,
  restoreSenderKeys,
} from "./keyPublishing";

let running: { account: KeyAccount; done: Promise<void> } | null = null;
let lastIdentitySeen: string | null = null;

/**
 * Finds out whether this device holds the account's keys, and mends what an interrupted set-up or restore left
 * behind. The outcome is the status in `useE2eeStore`: without keys, the key gate takes over. Fails only where the
 * phone's own storage does.
 */
export function checkKeys(): Promise<void> {
  if (running?.account.isCurrent()) return running.done;
  const account = keyAccount();
  if (!account) return Promise.resolve();
  const check = { account, done: check_(account) };
  return check.done;
}
