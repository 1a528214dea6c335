import { holdBackups } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { markAllForBackup } from "../../crypto/keyBackup";
import { agreementKeyPair, toB64 } from "../../crypto/primitives";
import {
  type E2eeSession,
  e2eeSession,
  putAside,
  readAside,
  readStored,
  saveSession,
  sessionFrom,
  setSession,
} from "../../crypto/session";
import { db } from "../../db/connection";
import { forgetNotes, note, noted } from "../../db/notes";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { KeyBackupPage, type MyKeysResponse } from "../../model/keys";
import { BACKUP_OPENS, isRestoreDue, NO_IDENTITY, RESTORE_PENDING, SETUP_PENDING } from "./keyMarkers";
import { type KeyOwner, keyOwner } from "./keyOwner";
import {
  afterReady,
  goReady,
  identityIn,
  publishDevice,
  publishKeys,
  putIdentityBackup,
  restoreSenderKeys,
} from "./keyPublishing";
import { fetchPublished, noteOvertaken } from "./publishedKeys";

let running: { owner: KeyOwner; done: Promise<void> } | null = null;
/** Whose last check has come to its end. */
let checked: KeyOwner | null = null;

/**
 * False while the service has not answered yet, or something is still to be mended; the status may be "ready" all the
 * same. `watchKeys` then checks again.
 */
export function areKeysChecked(): boolean {
  return checked?.isCurrent() ?? false;
}

/**
 * Finds out whether this device holds the account's keys, and mends what an interrupted set-up or restore left
 * behind. The outcome is the status in `useE2eeStore`: without keys, the key gate takes over. Fails only where the
 * phone's own storage does.
 */
export function checkKeys(): Promise<void> {
  if (running?.owner.isCurrent()) return running.done;
  const owner = keyOwner();
  if (!owner) return Promise.resolve();
  checked = null;
  const done = runCheck(owner).finally(() => {
    if (running?.owner === owner) running = null;
  });
  running = { owner, done };
  return done;
}

/** The service lists other keys for this account than the ones that this phone seals with. */
export function onStaleKeys() {
  // While new keys are being set up here, the service has only the old ones.
  if (useE2eeStore.getState().status !== "ready") return;
  checkKeys().catch(() => {}); // the next message for which keys are asked brings us here again
}

async function runCheck(owner: KeyOwner) {
  try {
    const local = await findLocalKeys(owner);
    const published = await askService(owner, local);
    if (published && (await settle(owner, local, published))) checked = owner;
  } catch (error) {
    if (owner.isCurrent()) throw error;
    // Signed out meanwhile: whatever this found out is about nobody any more.
  }
}

interface LocalKeys {
  session: E2eeSession;
  /** Else they were made for an earlier sign-in of the same user, or put aside. */
  isOfThisDevice: boolean;
  isAside?: boolean;
}

/** With keys of its own the app goes on at once, also without a network. */
async function findLocalKeys(owner: KeyOwner): Promise<LocalKeys | null> {
  try {
    // Work under way goes on with the keys it began with: the very same session, when it is checked again.
    const current = e2eeSession();
    const isKnown = current?.userId === owner.userId;
    const session = isKnown ? current : await owner.after(readStored(owner.userId));
    const isOfThisDevice = session?.deviceId === owner.deviceId;
    if (session && isOfThisDevice) {
      const isDue = isRestoreDue(session);
      setSession(session);
      useE2eeStore.getState().setStatus("ready");
      if (isDue) holdBackups(true);
      else void afterReady(owner);
    } else {
      useE2eeStore.getState().setStatus("checking");
    }
    if (session) return { session, isOfThisDevice };
    const aside = await owner.after(readAside(owner.userId));
    return aside && { session: aside, isOfThisDevice: false, isAside: true };
  } catch (error) {
    // Otherwise the app would open without keys, and send in the clear what it should seal.
    if (owner.isCurrent()) offlineUnlessReady();
    throw error;
  }
}

/** Null when the service gave no answer; the status then says why. */
async function askService(owner: KeyOwner, local: LocalKeys | null): Promise<MyKeysResponse | null> {
  try {
    return await fetchPublished(owner);
  } catch (error) {
    if (!owner.isCurrent()) throw error;
    const isRefused = error instanceof ApiError && error.isAuthError;
    if (isRefused) useE2eeStore.getState().setStatus("idle");
    else if (!local?.isOfThisDevice) useE2eeStore.getState().setStatus("offline");
    return null;
  }
}

/** Whether nothing is left to do. */
async function settle(owner: KeyOwner, local: LocalKeys | null, published: MyKeysResponse): Promise<boolean> {
  try {
    let current = local?.isOfThisDevice ? await finishSetup(owner, local.session, published) : published;
    // Others had taken the place of those that were put aside: they come back from the device that has them.
    if (local && !local.isAside && current.identityKey === null)
      current = await publishAgain(owner, local.session);
    const isOurs = local && current.identityKey === toB64(local.session.identity.publicKey);
    if (isOurs) await takeUp(owner, local, current);
    else await askForKeys(owner, local, current);
    // What was put aside may hold again soon.
    return isOurs || !local;
  } catch (error) {
    if (!owner.isCurrent()) throw error;
    offlineUnlessReady();
    return false;
  }
}

/** New keys that may not have reached the service go there now, unless others took their place meanwhile. */
async function finishSetup(owner: KeyOwner, session: E2eeSession, published: MyKeysResponse) {
  const seenAtSetup = noted(db, SETUP_PENDING);
  if (seenAtSetup === null) return published;
  const isUntouched = seenAtSetup === (published.identityKey ?? NO_IDENTITY);
  if (!isUntouched && published.identityKey !== toB64(session.identity.publicKey)) {
    forgetNotes(db, SETUP_PENDING);
    return published;
  }
  await publishKeys(owner, session);
  return fetchPublished(owner);
}

/** The service has lost them, perhaps with a copy of itself from before. `takeUp` does the rest. */
async function publishAgain(owner: KeyOwner, { identity }: E2eeSession) {
  await owner.after(api.keys.publishIdentity(toB64(identity.publicKey)));
  return fetchPublished(owner);
}

/** The person's own keys stay here: that others hold now is the service's word, or that of who has the password. */
async function askForKeys(owner: KeyOwner, local: LocalKeys | null, published: MyKeysResponse) {
  if (local) noteOvertaken(owner);
  if (local && !local.isAside) await owner.after(putAside(local.session));
  if (e2eeSession()) return; // the person has entered the phrase meanwhile
  useE2eeStore.getState().setStatus(published.identityKey || local ? "restore" : "setup");
}

/** The account's keys are here: makes sure that the service and the database have all that belongs to them. */
async function takeUp(owner: KeyOwner, local: LocalKeys, published: MyKeysResponse) {
  const session = await certify(owner, local, published);
  forgetNotes(db, SETUP_PENDING);
  if (!published.hasBackup || !(await doesBackupOpen(owner, session))) {
    await putIdentityBackup(owner, session);
    markAllForBackup(db);
  }
  const isDue = isRestoreDue(session);
  if (isDue) {
    note(db, RESTORE_PENDING, "1");
    await restoreSenderKeys(owner, session);
  }

  const hasNews = isDue || !local.isOfThisDevice || useE2eeStore.getState().status !== "ready";
  if (hasNews) goReady(owner);
  else holdBackups(false);
}

/** Where two devices made keys at once, the backup can hold those of the other: no phrase would open the account. */
async function doesBackupOpen(owner: KeyOwner, session: E2eeSession): Promise<boolean> {
  const identityKey = toB64(session.identity.publicKey);
  if (noted(db, BACKUP_OPENS) === identityKey) return true;
  const { identity } = KeyBackupPage.parse(await owner.after(api.keys.backup()));
  const opens =
    toB64(identityIn(identity, session) ?? new Uint8Array()) === toB64(session.identity.secretKey);
  if (opens) note(db, BACKUP_OPENS, identityKey);
  return opens;
}

/** The session under which the service knows this device. */
async function certify(owner: KeyOwner, { session, isOfThisDevice }: LocalKeys, { device }: MyKeysResponse) {
  if (isOfThisDevice && device?.publicKey === toB64(session.device.publicKey)) return session;
  const deviceKeys = isOfThisDevice ? session.device : agreementKeyPair();
  const certified = sessionFrom(
    owner.userId,
    owner.deviceId,
    session.identity.secretKey,
    deviceKeys.secretKey,
    session.entropy,
  );
  await publishDevice(owner, certified);
  await owner.after(saveSession(certified));
  return certified;
}

function offlineUnlessReady() {
  const { status, setStatus } = useE2eeStore.getState();
  if (status !== "ready") setStatus("offline");
}
