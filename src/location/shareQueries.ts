import { and, desc, eq, gt, isNotNull, isNull, lte, ne, notExists, or } from "drizzle-orm";
import { chatTitles } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { listUsers, type User } from "../db/peopleQueries";
import { conversations, users } from "../db/schema/chats";
import { liveKeys } from "../db/schema/encryption";
import { friendLocations, liveShares, ownShares } from "../db/schema/places";

type LiveShare = typeof liveShares.$inferSelect;
export type OwnShare = typeof ownShares.$inferSelect;
export type FriendLocation = typeof friendLocations.$inferSelect;
export type Sharer = { share: LiveShare; user: User };
export type FriendOnMap = { location: FriendLocation; user: User };

const isOfSameChat = and(
  eq(ownShares.conversationId, liveShares.conversationId),
  eq(ownShares.userId, liveShares.userId),
);
/** Not another one, which the person has begun on another device since. Older services don't tell the device. */
const isSameShare = or(
  isNull(liveShares.deviceId),
  eq(liveShares.deviceId, ownShares.deviceId),
  eq(liveShares.startedAt, ownShares.startedAt),
);

/** Whoever shares in the chat, oneself included, the newest first. */
export function sharersIn(db: AppDatabase, conversationId: string, now = Date.now()): Sharer[] {
  return db
    .select({ share: liveShares, user: users })
    .from(liveShares)
    .innerJoin(users, eq(users.id, liveShares.userId))
    .where(and(eq(liveShares.conversationId, conversationId), isRunning(db, now), eq(users.blocked, false)))
    .orderBy(desc(liveShares.startedAt))
    .all();
}

/** The last known positions of the others who share there. */
export function chatMapPeople(
  db: AppDatabase,
  conversationId: string,
  meId: string,
  now = Date.now(),
): FriendOnMap[] {
  return db
    .select({ location: friendLocations, user: users })
    .from(liveShares)
    .innerJoin(friendLocations, eq(friendLocations.userId, liveShares.userId))
    .innerJoin(users, eq(users.id, liveShares.userId))
    .where(
      and(
        eq(liveShares.conversationId, conversationId),
        isRunning(db, now),
        ne(liveShares.userId, meId),
        eq(users.blocked, false),
      ),
    )
    .all();
}

/** Whose positions in the chat this phone holds the key of, its own included. */
export function sealedSharersIn(db: AppDatabase, conversationId: string): Set<string> {
  const others = db
    .selectDistinct({ userId: liveKeys.userId })
    .from(liveKeys)
    .where(eq(liveKeys.conversationId, conversationId))
    .all();
  const own = db
    .select({ userId: ownShares.userId })
    .from(ownShares)
    .where(and(eq(ownShares.conversationId, conversationId), isNotNull(ownShares.key)))
    .all();
  return new Set([...others, ...own].map(({ userId }) => userId));
}

/** The person's own, from all devices, the one that ends soonest first. */
export function myLiveShares(db: AppDatabase, meId: string, now = Date.now()) {
  const rows = db
    .select({ share: liveShares, conversation: conversations })
    .from(liveShares)
    .innerJoin(conversations, eq(conversations.id, liveShares.conversationId))
    .where(and(eq(liveShares.userId, meId), isRunning(db, now), eq(conversations.left, false)))
    .all();
  if (rows.length === 0) return [];
  const usersById = new Map(listUsers(db).map((user) => [user.id, user]));
  const ids = rows.map(({ conversation }) => conversation.id);
  const titles = chatTitles(db, ids, usersById, meId);
  return rows
    .map((row) => ({ ...row, title: titles.get(row.conversation.id) ?? "" }))
    .sort((a, b) => endOf(a.share) - endOf(b.share));
}

/** Those that this device sends positions for: the person wants them, and the service has them. */
export function sharesHere(
  db: AppDatabase,
  meId: string,
  deviceId: string | null,
  now = Date.now(),
): OwnShare[] {
  return db
    .select({ own: ownShares })
    .from(ownShares)
    .innerJoin(liveShares, and(isOfSameChat, isSameShare))
    .innerJoin(conversations, eq(conversations.id, ownShares.conversationId))
    .where(
      and(
        eq(ownShares.userId, meId),
        deviceId === null ? undefined : or(isNull(ownShares.deviceId), eq(ownShares.deviceId, deviceId)),
        or(isNull(ownShares.until), gt(ownShares.until, now)),
        isRunning(db, now),
        eq(conversations.left, false),
      ),
    )
    .all()
    .map(({ own }) => own);
}

export function listFriendLocations(db: AppDatabase, meId: string): FriendOnMap[] {
  return db
    .select({ location: friendLocations, user: users })
    .from(friendLocations)
    .innerJoin(users, eq(users.id, friendLocations.userId))
    .where(ne(users.id, meId))
    .all();
}

/** What the person has stopped here is over, even while the service doesn't know. */
function isRunning(db: AppDatabase, now: number) {
  const stopped = db
    .select({ id: ownShares.conversationId })
    .from(ownShares)
    .where(and(isOfSameChat, lte(ownShares.until, now), isSameShare));
  return and(or(isNull(liveShares.expiresAt), gt(liveShares.expiresAt, now)), notExists(stopped));
}

function endOf({ expiresAt }: LiveShare): number {
  return expiresAt ?? Number.MAX_VALUE;
}
