import { readSignIn, type StoredSignIn } from "../auth/storedSignIn";
import { allSlots, RUNNING_SLOT } from "../foundation/accountSlots";
import type { Me } from "../model/account";

/** The account whose database is open, also while no screen and no engine runs. */
export function ownSignIn(): Promise<StoredSignIn> {
  return readSignIn(RUNNING_SLOT);
}

/** Those signed in on this phone. Null when one of them can't be read: then nobody can be ruled out. */
export async function accountsHere(): Promise<Me[] | null> {
  const signIns = await Promise.all(allSlots().map(readSignIn));
  if (signIns.some(({ state }) => state === "unreadable")) return null;
  return signIns.flatMap((signIn) => (signIn.state === "present" ? [signIn.me] : []));
}
