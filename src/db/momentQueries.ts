import { and, asc, eq, gt } from "drizzle-orm";
import type { MomentAudience } from "../model/moments";
import type { AppDatabase } from "./handle";
import { note, noted } from "./notes";
import { users } from "./schema/chats";
import { moments } from "./schema/places";

export type Moment = typeof moments.$inferSelect;

export interface MomentGroup {
  userId: string;
  /** Oldest first, never empty. */
  moments: Moment[];
  seen: boolean;
}

/** By person: me first, then who has something new, then by the newest moment. */
export function momentGroups(db: AppDatabase, myUserId: string, now = Date.now()): MomentGroup[] {
  const running = db
    .select()
    .from(moments)
    .where(gt(moments.expiresAt, now))
    .orderBy(asc(moments.createdAt))
    .all();
  const byUser = new Map<string, Moment[]>();
  for (const moment of running) {
    const group = byUser.get(moment.userId);
    if (group) group.push(moment);
    else byUser.set(moment.userId, [moment]);
  }
  return [...byUser]
    .map(([userId, own]) => ({
      userId,
      moments: own,
      seen: userId === myUserId || own.every(({ viewed }) => viewed),
    }))
    .sort(
      (a, b) =>
        Number(b.userId === myUserId) - Number(a.userId === myUserId) ||
        Number(a.seen) - Number(b.seen) ||
        newestOf(b) - newestOf(a),
    );
}

export function markMomentViewed(db: AppDatabase, momentId: string) {
  db.update(moments).set({ viewed: true }).where(eq(moments.id, momentId)).run();
}

/** As the person last saved them on this device. The service has a list as well, and could add others to it. */
const CLOSE_FRIENDS = "moments:closeFriends";

/** Null until the list was saved here. Whom the person has blocked since stays out while that lasts. */
export function closeFriends(db: AppDatabase): string[] | null {
  const saved = noted(db, CLOSE_FRIENDS);
  if (saved === null) return null;
  const known = friends(db);
  return (JSON.parse(saved) as string[]).filter((id) => known.includes(id));
}

/** Without those whom the list didn't show. */
export function keepCloseFriends(db: AppDatabase, userIds: string[]) {
  const known = friends(db);
  note(db, CLOSE_FRIENDS, JSON.stringify(userIds.filter((id) => known.includes(id))));
}

/** Who may see a new moment, as far as this device knows them. */
export function friendsFor(db: AppDatabase, audience: MomentAudience): string[] {
  return audience === "everyone" ? friends(db) : (closeFriends(db) ?? []);
}

function friends(db: AppDatabase): string[] {
  const isFriend = and(eq(users.deleted, false), eq(users.blocked, false));
  const rows = db.select({ id: users.id }).from(users).where(isFriend).all();
  return rows.map(({ id }) => id);
}

function newestOf(group: MomentGroup): number {
  return group.moments.at(-1)?.createdAt ?? 0;
}
