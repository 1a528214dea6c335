import { eq } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { moments } from "../../db/schema/places";
import { api } from "../../foundation/endpoints";
import { inOrder } from "../../foundation/inOrder";

interface Talk {
  inTurn: ReturnType<typeof inOrder>;
  /** What the service has, as far as it has answered. */
  known: string | null;
  waiting: number;
}

/** With the service, about the reactions that are on their way. */
const talks = new Map<string, Talk>();

/**
 * Shows at once, and one after the other at the service: whichever was chosen last is also the last to get there. Fails
 * when the service doesn't take it; then shows again what it has, unless something else was chosen since.
 */
export async function reactToMoment(db: AppDatabase, momentId: string, emoji: string | null) {
  const talk = talks.get(momentId) ?? { inTurn: inOrder(), known: reactionTo(db, momentId), waiting: 0 };
  talks.set(momentId, talk);
  talk.waiting++;
  show(db, momentId, emoji);
  try {
    await talk.inTurn(() => api.moments.react(momentId, emoji));
    talk.known = emoji;
  } catch (error) {
    if (reactionTo(db, momentId) === emoji) show(db, momentId, talk.known);
    throw error;
  } finally {
    if (--talk.waiting === 0) talks.delete(momentId);
  }
}

function reactionTo(db: AppDatabase, momentId: string): string | null {
  const isIt = eq(moments.id, momentId);
  return db.select({ emoji: moments.myReaction }).from(moments).where(isIt).get()?.emoji ?? null;
}

function show(db: AppDatabase, momentId: string, myReaction: string | null) {
  db.update(moments).set({ myReaction }).where(eq(moments.id, momentId)).run();
}
