import { and, eq, not } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { users } from "../../db/schema/chats";
import { writeRows } from "../../db/writeRows";
import type { PublicUser } from "../../model/account";
import { msOr, msOrNull } from "../times";

export function applyUser(db: AppDatabase, user: PublicUser, now = Date.now()) {
  applyUsers(db, [user], now);
}

export function applyUsers(db: AppDatabase, people: PublicUser[], now = Date.now()) {
  const rows = people.map((user) => ({
    id: user.id,
    username: user.username,
    displayName: user.displayName,
    avatarBlobId: user.avatarBlobId,
    locationSharing: user.locationSharing,
    deleted: user.deleted,
    statusEmoji: user.status?.emoji ?? null,
    statusText: user.status?.text || null,
    statusExpiresAt: msOrNull(user.status?.expiresAt),
    bio: user.bio,
    city: user.city,
    birthday: user.birthday,
    links: user.links,
    coverBlobId: user.coverBlobId,
    createdAt: msOr(user.createdAt, now),
    updatedAt: now,
  }));
  writeRows(db, users, rows, { key: ["id"], stamp: "updatedAt" });
}

/** The whole list of whom the account blocks. */
export function applyBlocks(db: AppDatabase, userIds: string[]) {
  const isListed = oneOf(users.id, userIds);
  db.transaction((tx) => {
    tx.update(users)
      .set({ blocked: false })
      .where(and(eq(users.blocked, true), not(isListed)))
      .run();
    tx.update(users)
      .set({ blocked: true })
      .where(and(eq(users.blocked, false), isListed))
      .run();
  });
}
