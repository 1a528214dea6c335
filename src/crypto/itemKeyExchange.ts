import type { AppDatabase } from "../db/handle";
import { api } from "../foundation/endpoints";
import type { ItemKeyShare } from "../model/itemKeys";
import type { MemberKeysView } from "../model/keys";
import { identityOf } from "./identity";
import { noteUse, pinIdentity } from "./identityPins";
import { type ItemScope, openItemKey, type ReceivedItemKey, sealItemKey } from "./itemKeys";
import { type MemberDevice, rightsOf, wasReplacedSince } from "./keyRights";
import { fromB64 } from "./primitives";
import { type E2eeSession, e2eeSession } from "./session";

/** The devices that may get an item's key, without this one. Without a time, the item is only being made. */
export function devicesToSeal(
  db: AppDatabase,
  session: E2eeSession,
  members: MemberKeysView[],
  madeAt = Number.POSITIVE_INFINITY,
): MemberDevice[] {
  const pin = (userId: string, identityKey: string) => pinIdentity(db, userId, identityKey);
  return members
    .flatMap((member) => rightsOf({ db, session, pin }, member).devices)
    .filter(({ deviceId, userId }) => deviceId !== session.deviceId && !wasReplacedSince(db, userId, madeAt));
}

/** One for each device, but for those whose published key nothing can be sealed to. */
export function sharesFor(
  scope: ItemScope,
  key: ReceivedItemKey,
  session: E2eeSession,
  devices: MemberDevice[],
): ItemKeyShare[] {
  return devices.flatMap((device) => {
    try {
      return [sealItemKey(scope, key, session, device)];
    } catch {
      return []; // One contact's useless key must not keep the item from all others.
    }
  });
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
  if (opened) {
    noteUse(db, share.su, pinned.identityKey);
    return opened;
  }

  const identityKey = makerKeyFromService ?? (await fetchIdentity(session, share.su));
  const openedAnew = identityKey && openWith(identityKey);
  if (!openedAnew) throw new Error("Not signed by its maker");
  pinIdentity(db, share.su, identityKey);
  noteUse(db, share.su, identityKey);
  return openedAnew;
}

async function fetchIdentity(session: E2eeSession, userId: string): Promise<string | null> {
  const { identityKey } = await api.keys.user(userId);
  if (e2eeSession() !== session) throw new Error("The encryption keys changed meanwhile");
  return identityKey;
}
