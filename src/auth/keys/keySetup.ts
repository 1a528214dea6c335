import { openKeyEntry } from "../../crypto/backupEntries";
import { holdBackups } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { markAllForBackup } from "../../crypto/keyBackup";
import { agreementKeyPair, randomBytes, signingKeyPair, toB64 } from "../../crypto/primitives";
import {
  entropyFromPhrase,
  isRecoveryPhrase,
  phraseFromEntropy,
  recoveryKeyFromEntropy,
} from "../../crypto/recovery";
import {
  clearSession,
  type E2eeSession,
  e2eeSession,
  readAside,
  saveSession,
  sessionFrom,
} from "../../crypto/session";
import { db } from "../../db/connection";
import { note } from "../../db/notes";
import { api } from "../../foundation/endpoints";
import { msg } from "../../foundation/i18n";
import { KeyBackupPage } from "../../model/keys";
import { type HandoffTarget, type LinkTarget, sealHandoff, sealLink } from "./handoffCodes";
import { KeySetupError } from "./KeySetupError";
import { NO_IDENTITY, RESTORE_PENDING, SETUP_PENDING } from "./keyMarkers";
import { type KeyOwner, requireKeyOwner } from "./keyOwner";
import { goReady, identityIn, publishDevice, publishKeys, restoreSenderKeys } from "./keyPublishing";
import { fetchPublished, lastSeenIdentity, refuseIfOvertaken } from "./publishedKeys";

const ENTROPY_BYTES = 16;

/** New keys that exist only on the screen until the person has written the words down. */
export interface KeyDraft {
  identitySecret: Uint8Array;
  /** What the words spell out. */
  entropy: Uint8Array;
  words: string[];
}

export function draftKeys(): KeyDraft {
  const entropy = randomBytes(ENTROPY_BYTES);
  return { identitySecret: signingKeyPair().secretKey, entropy, words: wordsOf(entropy) };
}

/** The keys that this phone had before the service showed others, for who starts over; null when there are none. */
export async function earlierKeys(): Promise<Omit<KeyDraft, "words"> | null> {
  const owner = requireKeyOwner();
  const aside = await owner.after(readAside(owner.userId));
  return aside && { identitySecret: aside.identity.secretKey, entropy: aside.entropy };
}

/** May be called again with the same draft after a failure. The keys replace those that the account had. */
export async function turnOnEncryption({ identitySecret, entropy }: Omit<KeyDraft, "words">) {
  const owner = requireKeyOwner();
  const session = newSession(owner, identitySecret, entropy);
  await refuseIfOvertaken(owner, toB64(session.identity.publicKey));
  const earlier = lastSeenIdentity();
  if (earlier) session.replacedOthersAt = Date.now();
  // First of all: whatever of the rest gets lost, the next check finishes it.
  note(db, SETUP_PENDING, earlier ?? NO_IDENTITY);
  await owner.after(saveSession(session));
  await publishKeys(owner, session);
  goReady(owner);
}

export async function restoreEncryption(phrase: string) {
  if (!isRecoveryPhrase(phrase)) {
    throw new KeySetupError("invalid-phrase", msg("That is not a 12-word recovery phrase."));
  }
  await restoreEncryptionFrom(entropyFromPhrase(phrase));
}

/** From the phrase's 16 bytes, as another device of the account hands them over. */
export async function restoreEncryptionFrom(entropy: Uint8Array) {
  const owner = requireKeyOwner();
  const [firstPage, published] = await owner.after(
    Promise.all([api.keys.backup().then(KeyBackupPage.parse), fetchPublished(owner)]),
  );
  const session = newSession(owner, identityFrom(firstPage, owner.userId, entropy), entropy);
  if (published.identityKey !== toB64(session.identity.publicKey)) {
    throw oldPhrase();
  }

  note(db, RESTORE_PENDING, "1");
  await publishDevice(owner, session);
  await owner.after(saveSession(session));
  markAllForBackup(db);
  await restoreSenderKeys(owner, session, firstPage);
  goReady(owner);
}

/** Lets a phone that shows a hand-off code have the keys; answers the phone's name. */
export async function handKeysTo(target: HandoffTarget): Promise<string> {
  const sealed = sealHandoff(requireSession().entropy, target);
  const { toDeviceName } = await api.keys.sendHandoff({ toDeviceId: target.deviceId, sealed });
  return toDeviceName;
}

/** Signs the computer that shows a link code in, and lets it have the keys. */
export async function linkComputer(target: LinkTarget) {
  const sealed = sealLink(requireSession().entropy, target);
  await api.links.approve(target.linkId, { sealed });
}

/** Null while this phone has no keys. */
export function recoveryWords(): string[] | null {
  const session = e2eeSession();
  return session && wordsOf(session.entropy);
}

/** At sign-out. */
export async function forgetKeys() {
  useE2eeStore.getState().reset();
  holdBackups(false);
  await clearSession();
}

function wordsOf(entropy: Uint8Array) {
  return phraseFromEntropy(entropy).split(" ");
}

function newSession({ userId, deviceId }: KeyOwner, identitySecret: Uint8Array, entropy: Uint8Array) {
  return sessionFrom(userId, deviceId, identitySecret, agreementKeyPair().secretKey, entropy);
}

function identityFrom({ identity, entries }: KeyBackupPage, userId: string, entropy: Uint8Array): Uint8Array {
  if (!identity) {
    throw new KeySetupError("no-backup", msg("There is no backup to restore on this account."));
  }
  const recoveryKey = recoveryKeyFromEntropy(entropy);
  const secretKey = identityIn(identity, { userId, recoveryKey });
  if (secretKey) return secretKey;
  // Message keys stay in the backup when others take the place of the account's.
  if (entries.some((entry) => openKeyEntry(recoveryKey, entry))) throw oldPhrase();
  throw new KeySetupError("wrong-phrase", msg("That phrase does not unlock this account."));
}

function oldPhrase() {
  return new KeySetupError("wrong-phrase", msg("That phrase belongs to older keys of this account."), true);
}

function requireSession(): E2eeSession {
  const session = e2eeSession();
  if (!session) throw new KeySetupError("signed-out", msg("This phone has no keys to hand over"));
  return session;
}
