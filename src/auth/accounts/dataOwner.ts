import type { AppDatabase } from "../../db/handle";
import { note, noted } from "../../db/notes";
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
  const owner = noted(db, OWNER);
  return owner !== null && owner !== me.id;
}

/** At every start, after the wipe if there was one. A start writes nothing here, so it also works on a full phone. */
export function claimLocalData(db: AppDatabase, userId: string) {
  if (noted(db, OWNER) === null) note(db, OWNER, userId);
}
