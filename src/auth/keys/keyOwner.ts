import { accountInUse } from "../../foundation/accountInUse";
import { useAuthStore } from "../authStore";
import { KeySetupError } from "./KeySetupError";

/** The sign-in that a check, a set-up or a restore of keys works for. */
export interface KeyOwner {
  userId: string;
  deviceId: string;
  isCurrent(): boolean;
  /**
   * Waits, then fails with "signed-out" when the person signed out meanwhile or changed accounts: what comes next
   * would give the old keys to whoever is signed in now. So nothing in such work waits without it.
   */
  after<Answer>(work: Promise<Answer>): Promise<Answer>;
}

/** Null while nobody is signed in. */
export function keyOwner(): KeyOwner | null {
  const { me, deviceId } = useAuthStore.getState();
  if (!me || !deviceId) return null;
  // A token stands for one user on one device, so it is enough that the token stays.
  const { isCurrent } = accountInUse();
  return {
    userId: me.id,
    deviceId,
    isCurrent,
    after: (work) =>
      work.finally(() => {
        if (!isCurrent()) throw signedOut();
      }),
  };
}

export function requireKeyOwner(): KeyOwner {
  const owner = keyOwner();
  if (!owner) throw signedOut();
  return owner;
}

function signedOut() {
  return new KeySetupError("signed-out", "Not signed in");
}
