import { accountInUse } from "../../foundation/accountInUse";
import {
  activeSlot,
  allSlots,
  dropSlot,
  MAIN_SLOT,
  MAX_ACCOUNTS,
  newSlot,
  RUNNING_SLOT,
  slotKey,
} from "../../foundation/accountSlots";
import { msg } from "../../foundation/i18n";
import { secureStorage } from "../../foundation/secureStorage";
import { DEFAULT_API_URL, normalizeApiUrl } from "../../foundation/serverAddress";
import { within } from "../../foundation/within";
import type { Me } from "../../model/account";
import { leaveService } from "./leaving";
import { runningServices } from "./runningServices";
import { deleteSlotFiles, forgetSlotKeys, meOf, signedOutSlot } from "./slotData";
import { refuseDuringCall, switchAccount } from "./switchAccount";

/** Up to three accounts live on one phone, each in a slot of its own; only one is in use at a time. */
export interface PhoneAccount {
  slot: string;
  /** Null when nobody is signed in there. */
  me: Me | null;
  active: boolean;
}

const SIGN_OUT_MS = 5000;

/** Removes slots that were left without anybody signed in, then answers the others. */
export async function phoneAccounts(): Promise<PhoneAccount[]> {
  const account = accountInUse();
  const active = activeSlot();
  const accounts = await Promise.all(
    allSlots().map(async (slot) => ({ slot, me: await meOf(slot), active: slot === active })),
  );
  const staying = [MAIN_SLOT, RUNNING_SLOT, active];
  for (const { slot, me } of accounts) {
    if (staying.includes(slot) || me || !(await signedOutSlot(slot))) continue;
    if (!account.isCurrent()) break; // the app may be on its way to this very slot
    dropSlot(slot);
    await forgetSlotKeys(slot);
    deleteSlotFiles(slot);
  }
  return accounts.filter(({ slot, me, active }) => active || me || slot === MAIN_SLOT);
}

export async function slotOf(userId: string): Promise<string | null> {
  return (await phoneAccounts()).find(({ me }) => me?.id === userId)?.slot ?? null;
}

export function canAddAccount(accounts: PhoneAccount[]): boolean {
  return allSlots().length < MAX_ACCOUNTS || accounts.some(({ active, me }) => !active && !me);
}

/** Restarts the app in a slot where nobody is signed in. */
export async function addAccount() {
  refuseDuringCall();
  await switchAccount(await emptySlot());
}

/** Does nothing when the user has no account on this phone. */
export async function openInAccount(userId: string, conversationId?: string) {
  const slot = await slotOf(userId);
  if (slot) await switchAccount(slot, { conversationId });
}

/** Signs the account out at its server, and deletes everything of it from the phone. */
export async function removeAccount(slot: string) {
  if (slot === activeSlot()) throw new Error(msg("Sign out of the account in use from Settings"));
  const [token, address] = await Promise.all(
    ["token", "apiUrl"].map((name) => secureStorage.get(slotKey(name, slot))),
  );
  const server = normalizeApiUrl(address ?? "") ?? DEFAULT_API_URL;
  if (token) await within(SIGN_OUT_MS, leaveService(token, { server, chats: [], signsOut: true }));
  await forgetSlotKeys(slot);
  deleteSlotFiles(slot);
  dropSlot(slot);
  await runningServices()
    .cancelStrayReminders()
    .catch(() => {}); // the next start tries again
}

async function emptySlot(): Promise<string> {
  for (const { slot, active } of await phoneAccounts()) {
    if (!active && (await signedOutSlot(slot))) return slot;
  }
  return newSlot();
}
