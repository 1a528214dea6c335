import { holdBackups } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { markAllForBackup } from "../../crypto/keyBackup";
import { agreementKeyPair, toB64 } from "../../crypto/primitives";
import {
  clearSession,
  type E2eeSession,
  readStored,
  saveSession,
  sessionFrom,
  setSession,
} from "../../crypto/session";
import { db } from "../../db/connection";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { MyKeysResponse } from "../../model/keys";
import { type KeyAccount, keyAccount } from "./keyAccount";
import {
  dropMarkers,
  isRestoreDue,
  marker,
  NO_IDENTITY,
  RESTORE_PENDING,
  SETUP_PENDING,
  setMarker,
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

/** What the service last showed as the account's identity key, if it showed one. */
export function lastSeenIdentity(): string | null {
  return lastIdentitySeen;
}

/**
 * Finds out whether this device holds the account's keys, and mends what an interrupted set-up or restore left
 * behind. The outcome is the status in `useE2eeStore`: without keys, the key gate takes over. Fails only where the
 * phone's own storage does.
 */
export function checkKeys(): Promise<void> {
  if (running?.account.isCurrent()) return running.done;
  const account = keyAccount();
  if (!account) return Promise.resolve();
  const done = runCheck(account).finally(() => {
    if (running?.account === account) running = null;
  });
  running = { account, done };
  return done;
}

async function runCheck(account: KeyAccount) {
  try {
    const local = await findLocalKeys(account);
    const published = await askService(account, local);
    if (published) await settle(account, local, published);
  } catch (error) {
    if (account.isCurrent()) throw error;
    // Signed out meanwhile: whatever this found out is about nobody any more.
  }
}

interface LocalKeys {
  session: E2eeSession;
  /** Else they were made for an earlier sign-in of the same user. */
  isOfThisDevice: boolean;
}

/** With keys of its own the app goes on at once, also without a network. */
async function findLocalKeys(account: KeyAccount): Promise<LocalKeys | null> {
  try {
    const session = await account.after(readStored(account.userId));
    const isOfThisDevice = session?.deviceId === account.deviceId;
    if (session && isOfThisDevice) {
      const isDue = isRestoreDue(session);
      setSession(session);
      useE2eeStore.getState().setStatus("ready");
      if (isDue) holdBackups(true);
      else void catchUp(account);
    } else {
      useE2eeStore.getState().setStatus("checking");
    }
    return session && { session, isOfThisDevice };
  } catch (error) {
    // Otherwise the app would open without keys, and send in the clear what it should seal.
    if (account.isCurrent()) offlineUnlessReady();
    throw error;
  }
}

/** Null when the service gave no answer; the status then says why. */
async function askService(account: KeyAccount, local: LocalKeys | null): Promise<MyKeysResponse | null> {
  try {
    return await fetchPublished(account);
  } catch (error) {
    if (!account.isCurrent()) throw error;
    const isRefused = error instanceof ApiError && error.isAuthError;
    if (isRefused) useE2eeStore.getState().setStatus("idle");
    else if (!local?.isOfThisDevice) useE2eeStore.getState().setStatus("offline");
    return null;
  }
}

/** Checked: an answer without the key, from whatever stands in between, would ask for new ones to be made. */
async function fetchPublished(account: KeyAccount): Promise<MyKeysResponse> {
  const published = MyKeysResponse.parse(await account.after(api.keys.me()));
  lastIdentitySeen = published.identityKey;
  return published;
}

async function settle(account: KeyAccount, local: LocalKeys | null, published: MyKeysResponse) {
  try {
    const current = local?.isOfThisDevice ? await finishSetup(account, local.session, published) : published;
    const isOurs = local && current.identityKey === toB64(local.session.identity.publicKey);
    if (isOurs) await takeUp(account, local, current);
    else await askForKeys(account, local, current);
  } catch (error) {
    if (!account.isCurrent()) throw error;
    offlineUnlessReady();
  }
}

/** New keys that may not have reached the service go there now, unless others took their place meanwhile. */
async function finishSetup(account: KeyAccount, session: E2eeSession, published: MyKeysResponse) {
  const seenAtSetup = marker(SETUP_PENDING);
  if (seenAtSetup === null) return published;
  const isUntouched = seenAtSetup === (published.identityKey ?? NO_IDENTITY);
  if (!isUntouched && published.identityKey !== toB64(session.identity.publicKey)) {
    dropMarkers(SETUP_PENDING);
    return published;
  }
  await publishKeys(account, session);
  return fetchPublished(account);
}

async function askForKeys(account: KeyAccount, local: LocalKeys | null, published: MyKeysResponse) {
  if (local) await account.after(clearSession());
  useE2eeStore.getState().setStatus(published.identityKey ? "restore" : "setup");
}

/** The account's keys are here: makes sure that the service and the database have all that belongs to them. */
async function takeUp(account: KeyAccount, local: LocalKeys, published: MyKeysResponse) {
  const session = await certify(account, local, published);
  dropMarkers(SETUP_PENDING);
  if (!published.hasBackup) {
    await publishIdentityBackup(account, session);
    markAllForBackup(db);
  }
  const isDue = isRestoreDue(session);
  if (isDue) {
    setMarker(RESTORE_PENDING, "1");
    await restoreSenderKeys(account, session);
  }

  const hasNews = isDue || !local.isOfThisDevice || useE2eeStore.getState().status !== "ready";
  if (hasNews) goReady(account);
  else holdBackups(false);
}

/** The session under which the service knows this device. */
async function certify(
  account: KeyAccount,
  { session, isOfThisDevice }: LocalKeys,
  { device }: MyKeysResponse,
) {
  if (isOfThisDevice && device?.publicKey === toB64(session.device.publicKey)) return session;
  const deviceKeys = isOfThisDevice ? session.device : agreementKeyPair();
  const certified = sessionFrom(
    account.userId,
    account.deviceId,
    session.identity.secretKey,
    deviceKeys.secretKey,
    session.entropy,
  );
  await publishDevice(account, certified);
  await account.after(saveSession(certified));
  return certified;
}

function offlineUnlessReady() {
  const { status, setStatus } = useE2eeStore.getState();
  if (status !== "ready") setStatus("offline");
}
