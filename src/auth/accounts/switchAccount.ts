import { db } from "../../db/connection";
import { markAccountChange } from "../../foundation/accountInUse";
import { activeSlot, allSlots, RUNNING_SLOT, setActiveSlot } from "../../foundation/accountSlots";
import { api } from "../../foundation/endpoints";
import { msg, tn } from "../../foundation/i18n";
import { apiUrl } from "../../foundation/serverAddress";
import { within } from "../../foundation/within";
import { isJsonObject } from "../../model/json";
import { documents } from "../../platform/files";
import { restartApp } from "../../platform/restart";
import { tell } from "../../ui/ask";
import { useAuthStore } from "../authStore";
import { leaveService } from "./leaving";
import { runningServices } from "./runningServices";
import { countUnsent } from "./signOutHere";

/** What the app does once it has started in the other account. */
interface SwitchIntent {
  conversationId?: string;
}

const INTENT_FILE = "account-switch.json";
const SENDING_MS = 5000;
const PARKING_MS = 5000;
const RESTART_TRIES = 8;
const RESTART_PAUSE_MS = 750;

let underWay: Promise<void> | null = null;

/**
 * The running app is bound to its account, so changing it means restarting the app with another one active. Ends
 * only where that fails: the app then goes on with the account it had. Whoever asks for another change meanwhile gets
 * the outcome of the first one.
 */
export function switchAccount(slot: string, intent: SwitchIntent = {}): Promise<void> {
  underWay ??= change(slot, intent).finally(() => {
    underWay = null;
  });
  return underWay;
}

async function change(slot: string, intent: SwitchIntent) {
  if (slot === activeSlot()) return;
  if (!allSlots().includes(slot)) throw new Error(msg("This account is no longer on this phone"));
  refuseDuringCall();
  await finishSending();
  refuseDuringCall(); // one may have begun meanwhile

  // From here on, answers to requests of this run are dropped: they would end in the other account.
  markAccountChange(true);
  try {
    await park();
    await stopEverything();
    setActiveSlot(slot);
    if (intent.conversationId) writeIntent(intent);
    // The old slot stays even when nobody is signed in there, since its database is open: it goes when the accounts
    // are next listed.
    await restart();
  } catch (error) {
    goOn();
    throw error;
  }
}

/** What isn't sent by then waits until somebody comes back to this account. */
async function finishSending() {
  await within(SENDING_MS, runningServices().delivered());
  const waiting = countUnsent(db, ["pending"]);
  if (waiting === 0) return;
  await tell(
    tn(
      waiting,
      "1 message hasn't been sent yet. It goes when you come back to this account.",
      "{count} messages haven't been sent yet. They go when you come back to this account.",
    ),
  );
}

export function refuseDuringCall() {
  if (runningServices().isInCall()) throw new Error(msg("Finish the call before switching accounts."));
}

/** Null unless the app has just restarted for it; the second call answers null. */
export function takeSwitchIntent(): SwitchIntent | null {
  try {
    const intent: unknown = JSON.parse(documents.read(INTENT_FILE) ?? "null");
    documents.delete(INTENT_FILE);
    return isJsonObject(intent) ? intent : null;
  } catch {
    return null;
  }
}

/** Tells the service that this device is away from the account; its next push registration ends that. */
async function park() {
  const { status, token, me } = useAuthStore.getState();
  if (status !== "signedIn" || !token || !me) return;
  const chats = runningServices().stopSharing(me.id);
  const shares = chats.length > 0 && leaveService(token, { server: apiUrl(), chats, signsOut: false });
  const parking = api.me.updateCurrentDevice({ parked: true });
  await within(PARKING_MS, Promise.allSettled([parking, shares, runningServices().backUpKeys()]));
}

async function stopEverything() {
  const services = runningServices();
  await services.stopLocationUpdates().catch(() => {});
  services.stopEngine();
  await services.clearNotifications().catch(() => {});
}

function writeIntent(intent: SwitchIntent) {
  try {
    documents.write(INTENT_FILE, JSON.stringify(intent));
  } catch {
    // The other account opens with its chat list.
  }
}

async function restart() {
  for (let attempt = 0; attempt < RESTART_TRIES; attempt++) {
    try {
      return await restartApp();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, RESTART_PAUSE_MS));
    }
  }
  throw new Error(msg("Tolvex could not start again. Close it and open it again to switch."));
}

function goOn() {
  if (activeSlot() !== RUNNING_SLOT) setActiveSlot(RUNNING_SLOT);
  markAccountChange(false);
  documents.delete(INTENT_FILE);
  if (useAuthStore.getState().status !== "signedIn") return;
  runningServices().startEngine();
  api.me.updateCurrentDevice({ parked: false }).catch(() => {}); // the next push registration says it again
}
