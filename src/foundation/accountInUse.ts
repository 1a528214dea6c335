import { activeSlot } from "./accountSlots";
import { getApiToken } from "./api";

export interface AccountInUse {
  slot: string;
  isCurrent(): boolean;
}

let isChanging = false;

/**
 * For work that waits and then writes: take it before the wait, and ask after each. Once it is no longer current,
 * the person has signed out or changed accounts, and what was awaited must not be written any more.
 */
export function accountInUse(): AccountInUse {
  const slot = activeSlot();
  const token = getApiToken();
  return {
    slot,
    isCurrent: () => !isChanging && activeSlot() === slot && getApiToken() === token,
  };
}

/** From the first step of a change until the app has restarted, no answer counts for either account. */
export function markAccountChange(isUnderWay: boolean) {
  isChanging = isUnderWay;
}
