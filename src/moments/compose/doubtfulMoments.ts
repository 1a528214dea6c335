import { eq, like } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { kv } from "../../db/schema/queues";
import { removeMoment } from "../removeMoment";

// Moments that went out without an answer. They may be there for a day, though the person was told that they could not
// be shared, and nobody could delete them here: their keys are gone with the composer, or with the app.

const PREFIX = "moments:doubtful:";

/** A composer may still get an answer for these, or send them again. */
const inHand = new Set<string>();

export function noteDoubt(db: AppDatabase, momentId: string) {
  inHand.add(momentId);
  db.insert(kv)
    .values({ key: PREFIX + momentId, value: "" })
    .onConflictDoNothing()
    .run();
}

export function endDoubt(db: AppDatabase, momentId: string) {
  inHand.delete(momentId);
  db.delete(kv)
    .where(eq(kv.key, PREFIX + momentId))
    .run();
}

/** Nobody waits for it any longer. */
export function letGo(momentId: string) {
  inHand.delete(momentId);
}

/** What can't be taken back now waits for the next connection. */
export async function takeBackDoubtful(db: AppDatabase) {
  const noted = db
    .select({ key: kv.key })
    .from(kv)
    .where(like(kv.key, `${PREFIX}%`))
    .all();
  const ids = noted.map(({ key }) => key.slice(PREFIX.length)).filter((id) => !inHand.has(id));
  for (const id of ids) await takeBack(db, id);
}

export async function takeBack(db: AppDatabase, momentId: string) {
  await removeMoment(momentId);
  endDoubt(db, momentId);
}
