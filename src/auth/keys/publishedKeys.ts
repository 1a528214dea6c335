import { useE2eeStore } from "../../crypto/e2eeStore";
import { api } from "../../foundation/endpoints";
import { msg } from "../../foundation/i18n";
import { MyKeysResponse } from "../../model/keys";
import { KeySetupError } from "./KeySetupError";
import type { KeyOwner } from "./keyOwner";

let lastIdentitySeen: string | null = null;
/** Whose keys another device replaced, or made while this one was about to. */
let overtaken: KeyOwner | null = null;

/** Checked: an answer without the key, from whatever stands in between, would ask for new ones to be made. */
export async function fetchPublished(owner: KeyOwner): Promise<MyKeysResponse> {
  const published = MyKeysResponse.parse(await owner.after(api.keys.me()));
  lastIdentitySeen = published.identityKey;
  return published;
}

/** What the service last showed as the account's identity key, if it showed one. */
export function lastSeenIdentity(): string | null {
  return lastIdentitySeen;
}

/** Before new keys are published: others may have come since the last check, and their phrase would be worthless. */
export async function refuseIfOvertaken(owner: KeyOwner, newIdentity: string) {
  const expected = [null, lastIdentitySeen, newIdentity];
  const { identityKey } = await fetchPublished(owner);
  if (expected.includes(identityKey)) return;
  noteOvertaken(owner);
  useE2eeStore.getState().setStatus("restore");
  throw new KeySetupError("overtaken", msg("This account has new keys; enter the recovery phrase"));
}

export function noteOvertaken(owner: KeyOwner) {
  overtaken = owner;
}

/** True when the phrase that was written down for this phone opens nothing any more. */
export function wereKeysOvertaken(): boolean {
  return overtaken?.isCurrent() ?? false;
}
