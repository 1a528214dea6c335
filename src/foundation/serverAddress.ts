import { buildExtras } from "../platform/buildExtras";
import { WEB_ORIGIN } from "./config";
import { t } from "./i18n";
import { KEYS, secureStorage } from "./secureStorage";

/** A page talks to the server that it came from. */
export const DEFAULT_API_URL = withoutSlashes(buildExtras.pageOrigin ?? WEB_ORIGIN);
export const APP_ENV = buildExtras.appEnv ?? "development";
export const PUSH_PROJECT_ID = buildExtras.pushProjectId;

/**
 * Stands in while the account's own address cannot be read. No such host ever exists (RFC 2606), so the app is
 * offline; the default server instead would get the account's token, refuse it, and so sign the phone out.
 */
const UNREADABLE = "https://address-unreadable.invalid";

const ADDRESS = /^https?:\/\/[^\s/?#]+(:\d+)?(\/[^\s?#]*)?$/i;

let address = DEFAULT_API_URL;
let isLoaded = false;

export function apiUrl(): string {
  return address;
}

/** False until the address of the account in use could be read. */
export function isApiUrlKnown(): boolean {
  return address !== UNREADABLE;
}

/** Never fails: after a failed read the last address stays, or the app counts as offline. */
export async function loadApiUrl(): Promise<string> {
  try {
    const stored = await secureStorage.get(KEYS.apiUrl);
    address = (stored && normalizeApiUrl(stored)) || DEFAULT_API_URL;
    isLoaded = true;
  } catch {
    if (!isLoaded) address = UNREADABLE;
  }
  return address;
}

/** Null goes back to the default. */
export async function setApiUrl(next: string | null) {
  const normalized = next ? normalizeApiUrl(next) : null;
  if (next && !normalized) throw new Error(t("Enter a full address such as ") + WEB_ORIGIN);
  address = normalized ?? DEFAULT_API_URL;
  isLoaded = true;
  if (normalized) await secureStorage.set(KEYS.apiUrl, normalized);
  else await secureStorage.delete(KEYS.apiUrl);
}

export function normalizeApiUrl(typed: string): string | null {
  const text = withoutSlashes(typed.trim());
  return ADDRESS.test(text) ? text : null;
}

function withoutSlashes(text: string) {
  return text.replace(/\/+$/, "");
}
