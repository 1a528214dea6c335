import { and, eq, max } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { activeMemberIds } from "../db/peopleQueries";
import { conversations } from "../db/schema/chats";
import { identityKeys, type senderKeys } from "../db/schema/encryption";
import type { MemberKeysView } from "../model/keys";
import { changeToNotice, identityOf, verifiedChange } from "./identity";
import { verifiedKeyOf } from "./identityPins";
import { type DeviceKey, isCertifiedDevice } from "./keyShares";
import { fromB64, toB64 } from "./primitives";
import { firstPositionFor, isJoiningSeen, readersSince } from "./readers";
import type { E2eeSession } from "./session";

// Who may have a key, and from where on. Whatever hands keys out asks here, and nowhere else.

export interface MemberDevice extends DeviceKey {
  userId: string;
  /** Of the person, who has certified the device with it. */
  identityKey: string;
}

/** Who asks, with how an identity key is remembered that the service shows. */
interface KeyOwner {
  db: AppDatabase;
  session: E2eeSession;
  pin(userId: string, identityKey: string): unknown;
}

interface MemberRights {
  /**
   * "waiting" has no keys yet. "held" was verified and shows another key now, or none: the person here decides.
   * "replaced" is this account itself, set up anew elsewhere.
   */
  standing: "ready" | "waiting" | "held" | "replaced";
  /** May have keys. Each is certified by its owner. */
  devices: MemberDevice[];
}

const MAX_CERTIFIED = 5000;
/** So long the first message to somebody may wait until their key is seen. */
const FIRST_SIGHT_MS = 60_000;

/** Certificates whose signature was already checked. */
const certified = new Set<string>();

/** The devices of one person that may have keys, as the service lists them. */
export function rightsOf(owner: KeyOwner, member: MemberKeysView): MemberRights {
  const { db, session } = owner;
  const { userId, identityKey } = member;
  if (userId === session.userId) {
    const isCurrent = identityKey === toB64(session.identity.publicKey);
    return isCurrent
      ? { standing: "ready", devices: certifiedDevicesOf(member) }
      : { standing: "replaced", devices: [] };
  }

  if (identityKey !== null) owner.pin(userId, identityKey);
  if (verifiedChange(db, userId)) return { standing: "held", devices: [] };
  const devices = certifiedDevicesOf(member);
  if (devices.length > 0) return { standing: "ready", devices };
  // Whose code was compared had keys. That they have none now is the service's word alone.
  return { standing: verifiedKeyOf(db, userId) === null ? "waiting" : "held", devices };
}

/** The identity key with which a person may have keys, as far as this phone has seen. Null for those who are held. */
export function knownIdentity(db: AppDatabase, userId: string): string | null {
  return verifiedChange(db, userId) ? null : (identityOf(db, userId)?.identityKey ?? null);
}

/**
 * Who may have a chat's keys: the people whom this phone itself shows in it. The service could add others to the
 * list of keys, and nobody would see them.
 */
export function peopleIn(db: AppDatabase, conversationId: string, ownUserId: string): string[] {
  const others = activeMemberIds(db, conversationId).filter((userId) => userId !== ownUserId);
  // Between two there is no third. With one, nobody can say whom the chat is with.
  return others.length > 1 && isDirect(db, conversationId) ? [ownUserId] : [ownUserId, ...others];
}

/**
 * The first iteration of this device's sender key that a person may have; null for none of them. Who was in the chat
 * when the key began may read all that it seals, later members what it sealed since this phone shows them. Where they
 * ask, the service says for them from where on: it can ask for less, and for what the timeline lets them have.
 */
export function firstIterationFor(
  db: AppDatabase,
  key: typeof senderKeys.$inferSelect,
  userId: string,
  asked?: number,
): number | null {
  if (wasReplacedSince(db, userId, key.createdAt)) return null;
  if (userId === key.senderUserId || key.members?.includes(userId)) return key.baseIteration;
  const next = key.nextIteration ?? key.baseIteration;
  const first = Math.max(firstPositionFor(db, key, userId, asked !== undefined), Math.min(asked ?? 0, next));
  const isOver = key.retiredAt !== null && (asked === undefined || first === next);
  return isOver ? null : first;
}

/**
 * Whether the person has another identity key than at that time. A password is enough to set an account up anew: it
 * must not open what was written before. A key whose code was compared is the person's own in any case.
 */
export function wasReplacedSince(db: AppDatabase, userId: string, time: number): boolean {
  const identity = identityOf(db, userId);
  if (!identity?.changedAt || identity.changedAt <= time) return false;
  return verifiedKeyOf(db, userId) !== identity.identityKey;
}

/**
 * Whether somebody in the chat came, or showed another identity key, after this time. What was written by then opens
 * for them only when it is sealed anew.
 */
export function hasNewerReaders(
  db: AppDatabase,
  conversationId: string,
  ownUserId: string,
  time: number,
): boolean {
  return newerReaders(db, conversationId, ownUserId, time).length > 0;
}

/** Whether the person here has seen of all of them that they came, or show another key. */
export function areNewerReadersSeen(
  db: AppDatabase,
  conversationId: string,
  ownUserId: string,
  time: number,
): boolean {
  return newerReaders(db, conversationId, ownUserId, time).every(
    ({ userId, isNew }) =>
      !changeToNotice(identityOf(db, userId)) && (!isNew || isJoiningSeen(db, conversationId, userId)),
  );
}

function newerReaders(db: AppDatabase, conversationId: string, ownUserId: string, time: number) {
  const readers = readersSince(db, conversationId, time);
  return peopleIn(db, conversationId, ownUserId)
    .filter((userId) => userId !== ownUserId)
    .map((userId) => ({ userId, isNew: !readers.has(userId) }))
    .filter(({ userId, isNew }) => isNew || hasNewerKey(db, userId, time));
}

/** Also one that this phone has first seen since: which keys the person had before is the service's word. */
function hasNewerKey(db: AppDatabase, userId: string, time: number): boolean {
  const identity = identityOf(db, userId);
  if (identity === null || identity.firstSeenAt <= time + FIRST_SIGHT_MS) {
    return wasReplacedSince(db, userId, time);
  }
  return verifiedKeyOf(db, userId) !== identity.identityKey;
}

/** When one of these people was last seen with a new identity key in place of another, or 0. */
export function lastReplacement(db: AppDatabase, userIds: string[]): number {
  const changed = db
    .select({ at: max(identityKeys.changedAt) })
    .from(identityKeys)
    .where(oneOf(identityKeys.userId, userIds))
    .get();
  return changed?.at ?? 0;
}

/** The service could add devices of its own; those lack their owner's signature. */
function certifiedDevicesOf({ userId, identityKey, devices }: MemberKeysView): MemberDevice[] {
  if (identityKey === null) return [];
  return devices.flatMap(({ deviceId, publicKey, signature }) => {
    try {
      const device = { userId, identityKey, deviceId, publicKey: fromB64(publicKey) };
      const certificate = [identityKey, userId, deviceId, publicKey, signature].join("|");
      if (!certified.has(certificate)) {
        const identity = fromB64(identityKey);
        if (!isCertifiedDevice(identity, userId, deviceId, device.publicKey, signature)) return [];
        if (certified.size >= MAX_CERTIFIED) certified.clear();
        certified.add(certificate);
      }
      return [device];
    } catch {
      return []; // One malformed key must not silence everybody else.
    }
  });
}

function isDirect(db: AppDatabase, conversationId: string): boolean {
  const isChat = and(eq(conversations.id, conversationId), eq(conversations.kind, "direct"));
  return db.select({ id: conversations.id }).from(conversations).where(isChat).get() !== undefined;
}
