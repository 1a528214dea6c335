import { asc, eq, gt } from "drizzle-orm";
import type { AppDatabase } from "./handle";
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

function newestOf(group: MomentGroup): number {
  return group.moments.at(-1)?.createdAt ?? 0;
}
