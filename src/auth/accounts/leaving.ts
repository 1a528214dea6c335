import { ApiError, getApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { inOrder } from "../../foundation/inOrder";
import { secureStorage } from "../../foundation/secureStorage";
import { apiUrl } from "../../foundation/serverAddress";
import type { AuthResponse } from "../../model/account";
import { isJsonObject } from "../../model/json";
import { appState } from "../../platform/appState";
import { network } from "../../platform/network";

/** What a service has yet to hear of an account that is no longer in use here. */
interface Leaving {
  server: string;
  /** The chats in which this device shared its position. */
  chats: string[];
  signsOut: boolean;
}

/** By the token that it takes. It is the phone's own: what belongs to the account goes with the sign-out. */
const STORED_AS = "brevanost.leaving";

/** A network that carries nothing for a while tells nobody when it does again. */
const TRY_AGAIN_MS = 60_000;

const inTurn = inOrder();
let nextTry: ReturnType<typeof setTimeout> | undefined;
/** Tokens that are still needed for what comes before the sign-out. */
const inHand = new Set<string>();

/**
 * Ends the shares at once, and signs the device out after `before`. What fails is tried again until the service has
 * heard of it, also when the app ends first: else friends would go on seeing somebody who has left.
 */
export async function leaveService(token: string, leaving: Leaving, before?: Promise<unknown>) {
  inHand.add(token);
  let owed = leaving;
  await change((all) => {
    const { chats = [], signsOut = false } = all[token] ?? {};
    owed = { ...leaving, chats: [...chats, ...leaving.chats], signsOut: signsOut || leaving.signsOut };
    return { ...all, [token]: owed };
  }).catch(() => {}); // then this is the only try
  try {
    await settle(token, owed, before);
  } catch (error) {
    tryAgainLater();
    throw error;
  } finally {
    inHand.delete(token);
  }
}

/** Ends a sign-in that only served to find something out. Until then the account's list of devices shows it. */
export async function undoSignIn({ token }: AuthResponse, server = apiUrl()) {
  await leaveService(token, { server, chats: [], signsOut: true }).catch(() => {}); // it tries again by itself
}

/** Now, and whenever the service may be within reach again. */
export function followLeavings() {
  void settleLeavings();
  appState.onChange((phase) => {
    if (phase === "active") void settleLeavings();
  });
  network.onChange((isOnline) => {
    if (isOnline) void settleLeavings();
  });
}

export async function settleLeavings() {
  const all = await inTurn(read).catch(() => ({})); // the next chance reads it again
  const left = Object.entries(all).filter(([token]) => !inHand.has(token));
  // An account that is in use after all, as when the app was closed within the sign-out, owes nothing any more.
  const work = left.map(([token, leaving]) =>
    token === getApiToken() ? forget(token) : settle(token, leaving),
  );
  const tries = await Promise.allSettled(work);
  if (tries.some(({ status }) => status === "rejected")) tryAgainLater();
}

function tryAgainLater() {
  clearTimeout(nextTry);
  nextTry = setTimeout(() => void settleLeavings(), TRY_AGAIN_MS);
}

async function settle(token: string, { server, chats, signsOut }: Leaving, before?: Promise<unknown>) {
  const ended = Promise.all(
    chats.map((id) => heard(api.conversations.stopLiveLocation(id, { token, server }))),
  );
  await Promise.allSettled([ended, before]); // whoever signs out deletes the account's keys right after this
  await ended;
  if (signsOut) await heard(api.auth.logout(token, server));
  await forget(token);
}

function forget(token: string) {
  return change(({ [token]: _, ...others }) => others);
}

/** A refusal in the service's own words will do: what was to end is over, or the token is. */
async function heard(request: Promise<unknown>) {
  try {
    await request;
  } catch (error) {
    const isRefusal = error instanceof ApiError && error.status >= 400 && error.status < 500;
    if (!isRefusal || ["internal", "rate_limited"].includes(error.code)) throw error;
  }
}

function change(next: (all: Record<string, Leaving>) => Record<string, Leaving>) {
  return inTurn(async () => {
    const all = next(await read());
    if (Object.keys(all).length > 0) await secureStorage.set(STORED_AS, JSON.stringify(all));
    else await secureStorage.delete(STORED_AS);
  });
}

async function read(): Promise<Record<string, Leaving>> {
  const stored = await secureStorage.get(STORED_AS);
  try {
    const all: unknown = JSON.parse(stored ?? "{}");
    return isJsonObject(all) ? (all as Record<string, Leaving>) : {};
  } catch {
    return {};
  }
}
