import { eq } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { kv } from "../../db/schema/queues";
import type { AuthState } from "../authStore";

/** Names the user whose chats the database holds. A wipe takes it along. */
const OWNER = "owner";

/**
 * Whether the chats, keys and files on this phone have to go now. Ask whenever the auth state changes, and before
 * the engine starts. Somebody who signed out is gone; somebody whose sign-in could not be read may come back, so
 * that data stays until another person signs in.
 */
export function mustWipe(db: AppDatabase, { status, me, keepsData }: AuthState): boolean {
  if (!me) return status === "signedOut" && !keepsData;
  const owner = db.select({ value: kv.value }).from(kv).where(eq(kv.key, OWNER)).get();
  return owner !== undefined && owner.value !== me.id;
}

/** At every start, after the wipe if there was one. A start writes nothing here, so it also works on a full phone. */
export function claimLocalData(db: AppDatabase, userId: string) {
  db.insert(kv).values({ key: OWNER, value: userId }).onConflictDoNothing().run();
}
