import { slotKey } from "../../foundation/accountSlots";
import { inOrder } from "../../foundation/inOrder";
import { secureStorage } from "../../foundation/secureStorage";
import { isJsonObject } from "../../model/json";

/**
 * All that sending a position needs, for the task that the system wakes without the app. It lives in secure storage
 * alone, since it holds the keys of the shares.
 */
export interface ShareWindow {
  /** When the last share of this device ends; null while one of them is open-ended. */
  until: number | null;
  savedAt: number;
  /** Whether positions also go in the clear. Only what says so here ever does. */
  plain?: boolean;
  /** When that ends, if sealed shares go on for longer. */
  plainUntil?: number | null;
  sealed?: SealedShare[];
  userId?: string;
  deviceId?: string;
}

export interface SealedShare {
  conversationId: string;
  keyId: string;
  key: string;
  signingPublic: string;
  signingSecret: string;
  until: number | null;
}

/** Fixed for the life of the process, like the database. */
const STORED_AS = slotKey("liveShareWindow");

/** A store may finish a deletion before the writing that came first, and the keys would stay. */
const inTurn = inOrder();

export function saveShareWindow(window: Omit<ShareWindow, "savedAt">): Promise<void> {
  return inTurn(() => secureStorage.set(STORED_AS, JSON.stringify({ ...window, savedAt: Date.now() })));
}

export function clearShareWindow(): Promise<void> {
  return inTurn(() => secureStorage.delete(STORED_AS));
}

export async function readShareWindow(): Promise<ShareWindow | null> {
  return parseShareWindow(await inTurn(() => secureStorage.get(STORED_AS)));
}

/** Null for what is no window. A damaged share is left out, and nothing is sent for it. */
export function parseShareWindow(text: string | null): ShareWindow | null {
  const stored = parsed(text);
  if (!isJsonObject(stored)) return null;
  const { until, savedAt, plain, plainUntil, sealed, userId, deviceId } = stored;
  if (!isEnd(until) || typeof savedAt !== "number") return null;
  return {
    ...{ until, savedAt },
    ...(typeof plain === "boolean" && { plain }),
    ...(isEnd(plainUntil) && { plainUntil }),
    ...(Array.isArray(sealed) && { sealed: sealed.filter(isSealedShare) }),
    ...(isName(userId) && { userId }),
    ...(isName(deviceId) && { deviceId }),
  };
}

/** What a position sent now is for. */
export function routePoint(window: ShareWindow | null, now = Date.now()) {
  if (!window || isOver(window.until, now)) return { plain: false, sealed: [] };
  const { plain, plainUntil = window.until, sealed = [], userId, deviceId } = window;
  return {
    plain: plain === true && !isOver(plainUntil, now),
    sealed: userId && deviceId ? sealed.filter(({ until }) => !isOver(until, now)) : [],
  };
}

/** Null when one of them is open-ended. */
export function lastShareEnd(ends: (number | null)[]): number | null {
  return ends.reduce<number | null>(
    (last, end) => (last === null || end === null ? null : Math.max(last, end)),
    0,
  );
}

export function isOver(until: number | null, now: number): boolean {
  return until !== null && until <= now;
}

function isSealedShare(entry: unknown): entry is SealedShare {
  if (!isJsonObject(entry)) return false;
  const { conversationId, keyId, key, signingPublic, signingSecret, until } = entry;
  return [conversationId, keyId, key, signingPublic, signingSecret].every(isName) && isEnd(until);
}

function isEnd(value: unknown): value is number | null {
  return value === null || typeof value === "number";
}

function isName(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

function parsed(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}
