import { slotKey } from "../foundation/accountSlots";
import { secureStorage } from "../foundation/secureStorage";
import type { AuthResponse, Me } from "../model/account";
import { isJsonObject } from "../model/json";

/** The sign-in of one account on this phone. Each function names the account: the one in use may change meanwhile. */
const ENTRIES = ["token", "deviceId", "me"] as const;

export type StoredSignIn =
  | { state: "present"; token: string; deviceId: string; me: Me }
  | { state: "absent" }
  /** Something is there, or could not be read: the account's data must not be given up for that. */
  | { state: "unreadable" };

export async function readSignIn(slot: string): Promise<StoredSignIn> {
  const read = (name: string) => secureStorage.get(slotKey(name, slot)).catch(() => undefined);
  const [token, deviceId, me] = await Promise.all(ENTRIES.map(read));
  if (token === null || token === "") return { state: "absent" };
  const user = parseUser(me);
  return token && deviceId && user
    ? { state: "present", token, deviceId, me: user }
    : { state: "unreadable" };
}

export async function persist({ token, deviceId, user }: AuthResponse, slot: string) {
  await Promise.all([
    secureStorage.set(slotKey("token", slot), token),
    secureStorage.set(slotKey("deviceId", slot), deviceId),
    storeUser(user, slot),
  ]);
}

export async function storeUser(me: Me, slot: string) {
  await secureStorage.set(slotKey("me", slot), JSON.stringify(me));
}

export async function clearPersisted(slot: string) {
  await Promise.all(ENTRIES.map((name) => secureStorage.delete(slotKey(name, slot))));
}

export function parseUser(text: string | null | undefined): Me | null {
  try {
    const user: unknown = JSON.parse(text ?? "");
    return isJsonObject(user) ? (user as Me) : null;
  } catch {
    return null;
  }
}
