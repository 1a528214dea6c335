import type { AppDatabase } from "../db/handle";
import { api } from "../foundation/endpoints";
import type { ItemKeyShare } from "../model/itemKeys";
import type { MemberKeysView } from "../model/keys";
import { identityOf, verifiedChange } from "./identity";
import { pinIdentity } from "./identityPins";
import { type ItemScope, openItemKey, type ReceivedItemKey, type UserDevice } from "./itemKeys";
import { isCertifiedDevice } from "./keyShares";
import { fromB64, toB64 } from "./primitives";
import { type E2eeSession, e2eeSession } from "./session";

/** The devices that may get an item's key: all that the members' own identity keys vouch for, but this one. */
export function devicesToSeal(
  db: AppDatabase,
  session: E2eeSession,
  members: MemberKeysView[],
): UserDevice[] {
  return members
    .filter((member) => mayReceive(db, session, member))
    .flatMap(certifiedDevices)
    .filter((device) => device.deviceId !== session.deviceId);
}

function mayReceive(db: AppDatabase, session: E2eeSession, { userId, identityKey }: MemberKeysView) {
  if (!identityKey) return false;
  // Another key of one's own means that the account was set up anew elsewhere.
  if (userId === session.userId) return identityKey === toB64(session.identity.publicKey);
  pinIdentity(db, userId, identityKey);
  return !verifiedChange(db, userId);
}

function certifiedDevices({ userId, identityKey, devices }: MemberKeysView): UserDevice[] {
  const certified: UserDevice[] = [];
  try {
    const identity = fromB64(identityKey ?? "");
    for (const { deviceId, publicKey: text, signature } of devices) {
      const publicKey = fromB64(text);
      if (isCertifiedDevice(identity, userId, deviceId, publicKey, signature)) {
        certified.push({ userId, deviceId, publicKey });
      }
    }
  } catch {
    // A malformed key: nothing after it in this member's list can be trusted to be whole.
  }
  return certified;
}

/** Checks the share against the keys known for its maker, first the pinned one, then the service's. */
export async function openKeyShare(
  db: AppDatabase,
  session: E2eeSession,
  scope: ItemScope,
  share: ItemKeyShare,
  makerKeyFromService?: string | null,
): Promise<ReceivedItemKey> {
  const own = { deviceId: session.deviceId, agreement: session.device };
  const openWith = (identityKey: Uint8Array | string) => {
    try {
      const key = typeof identityKey === "string" ? fromB64(identityKey) : identityKey;
      return openItemKey(scope, share, own, key);
    } catch {
      return null;
    }
  };

  if (share.su === session.userId) {
    const opened = openWith(session.identity.publicKey);
    if (!opened) throw new Error("Not signed by this account");
    return opened;
  }

  const pinned = identityOf(db, share.su);
  const opened = pinned && openWith(pinned.identityKey);
  if (opened) return opened;

  const identityKey = makerKeyFromService ?? (await fetchIdentity(session, share.su));
  const openedAnew = identityKey && openWith(identityKey);
  if (!openedAnew) throw new Error("Not signed by its maker");
  pinIdentity(db, share.su, identityKey);
  return openedAnew;
}

async function fetchIdentity(session: E2eeSession, userId: string): Promise<string | null> {
  const { identityKey } = await api.keys.user(userId);
  if (e2eeSession() !== session) throw new Error("The encryption keys changed meanwhile");
  return identityKey;
}
