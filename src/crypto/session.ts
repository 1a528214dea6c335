import { slotKey } from "../foundation/accountSlots";
import { secureStorage } from "../foundation/secureStorage";
import { agreementPublicKey, fromB64, type KeyPair, signingPublicKey, toB64 } from "./primitives";
import { recoveryKeyFromEntropy } from "./recovery";

/** The secrets with which this device takes part in encryption for the signed-in account. */
export interface E2eeSession {
  userId: string;
  deviceId: string;
  /** Signing keys, the same on all devices of the account. */
  identity: KeyPair;
  /** Agreement keys of this device: what is meant for it is sealed to them. */
  device: KeyPair;
  /** What the recovery phrase spells out. */
  entropy: Uint8Array;
  recoveryKey: Uint8Array;
  /** When they took the place of other keys, on the device that made them. Nobody sends them what is older. */
  replacedOthersAt?: number;
}

interface StoredSession {
  v: 1;
  userId: string;
  deviceId: string;
  identity: string;
  device: string;
  entropy: string;
  replacedOthersAt?: number;
}

/** Fixed for the life of the process, like the database: an answer that comes late never reaches another account. */
const STORED_AS = slotKey("e2ee");
const ASIDE_AS = slotKey("e2eeAside");

let current: E2eeSession | null = null;
/** Being stored, and current from then on. */
let upcoming: E2eeSession | null = null;

/** Whoever waits between reading it and writing results compares the object: keys may have changed since. */
export function e2eeSession(): E2eeSession | null {
  return current;
}

export function setSession(session: E2eeSession | null) {
  current = session;
}

export function sessionFrom(
  userId: string,
  deviceId: string,
  identitySecret: Uint8Array,
  deviceSecret: Uint8Array,
  entropy: Uint8Array,
): E2eeSession {
  return {
    userId,
    deviceId,
    identity: { secretKey: identitySecret, publicKey: signingPublicKey(identitySecret) },
    device: { secretKey: deviceSecret, publicKey: agreementPublicKey(deviceSecret) },
    entropy,
    recoveryKey: recoveryKeyFromEntropy(entropy),
  };
}

/** The session kept for this user. What cannot be read counts as none, but a failing store is the caller's. */
export function readStored(userId: string): Promise<E2eeSession | null> {
  return read(STORED_AS, userId);
}

/** The session that was put aside for this user. */
export function readAside(userId: string): Promise<E2eeSession | null> {
  return read(ASIDE_AS, userId);
}

async function read(name: string, userId: string): Promise<E2eeSession | null> {
  const text = await inTurn(() => secureStorage.get(name));
  if (text === null) return null;
  try {
    const stored: StoredSession = JSON.parse(text);
    if (stored.v !== 1 || stored.userId !== userId) return null;
    const [identity, device, entropy] = [stored.identity, stored.device, stored.entropy].map(fromB64);
    const { deviceId, replacedOthersAt } = stored;
    return { ...sessionFrom(userId, deviceId, identity, device, entropy), replacedOthersAt };
  } catch {
    return null;
  }
}

/**
 * Current only once it is stored: a session that a restart forgets would lose the keys made with it. When it is
 * cleared meanwhile, it never becomes current. It takes the place of the one put aside.
 */
export async function saveSession(session: E2eeSession) {
  upcoming = session;
  await inTurn(async () => {
    await secureStorage.set(STORED_AS, textOf(session));
    await secureStorage.delete(ASIDE_AS);
  });
  if (upcoming === session) setSession(session);
}

/** For keys that the service doesn't show any more, perhaps only for a while. Nobody else may have them. */
export async function putAside(session: E2eeSession) {
  upcoming = null;
  setSession(null);
  await inTurn(async () => {
    await secureStorage.set(ASIDE_AS, textOf(session));
    await secureStorage.delete(STORED_AS);
  });
}

export async function clearSession() {
  upcoming = null;
  setSession(null);
  await inTurn(() => Promise.all([STORED_AS, ASIDE_AS].map((name) => secureStorage.delete(name))));
}

function textOf({ userId, deviceId, identity, device, entropy, replacedOthersAt }: E2eeSession): string {
  const secrets = [identity.secretKey, device.secretKey, entropy].map(toB64);
  const stored: StoredSession = {
    ...{ v: 1, userId, deviceId, replacedOthersAt },
    ...{ identity: secrets[0]!, device: secrets[1]!, entropy: secrets[2]! },
  };
  return JSON.stringify(stored);
}

let lastAccess: Promise<unknown> = Promise.resolve();

/** Stores may finish a deletion before the writing that came first, and the keys would stay. */
function inTurn<Result>(access: () => Promise<Result>): Promise<Result> {
  const turn = lastAccess.then(access);
  lastAccess = turn.catch(() => {});
  return turn;
}
