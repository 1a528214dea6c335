import { eq } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { kv } from "../../db/schema/queues";

// A service that went back to an older state lacks the texts that were given to it since, to be sent at their time. The
// note stands in the database until its list of them is here, since the app may end before.

const KEY = "scheduledAreLost";

export function noteLostScheduled(db: AppDatabase) {
  db.insert(kv).values({ key: KEY, value: "" }).onConflictDoNothing().run();
}

export function areScheduledLost(db: AppDatabase): boolean {
  return db.select({ key: kv.key }).from(kv).where(eq(kv.key, KEY)).get() !== undefined;
}

export function forgetLostScheduled(db: AppDatabase) {
  db.delete(kv).where(eq(kv.key, KEY)).run();
}
