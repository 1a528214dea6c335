import { activeSlot } from "../../foundation/accountSlots";
import { ApiError } from "../../foundation/api";
import { msg } from "../../foundation/i18n";
import { apiUrl, DEFAULT_API_URL, setApiUrl } from "../../foundation/serverAddress";
import { clearPersisted } from "../storedSignIn";

const TIMEOUT_MS = 6000;

/** Null goes back to the default. Only where nobody is signed in, and not to an address where no service answers. */
export async function changeServer(next: string | null) {
  const address = next ?? DEFAULT_API_URL;
  await checkServer(address);
  // A sign-in that could not be read may still be there. Its token is nobody's business but the old server's.
  if (address !== apiUrl()) await clearPersisted(activeSlot());
  await setApiUrl(next);
}

/** Fails unless a service of our kind answers there. Not through the REST client: that speaks to the one in use. */
export async function checkServer(address: string) {
  const answer = await ask(`${address}/v1/healthz`);
  if (answer?.ok !== true) throw new Error(msg("That address did not answer like a Tolvex server"));
}

/** Null for an answer that no service of ours gives. */
async function ask(url: string): Promise<{ ok?: unknown } | null> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(TIMEOUT_MS) });
    const text = await response.text();
    return response.ok ? parse(text) : null;
  } catch (cause) {
    throw new ApiError(0, "network", "Could not reach the server", cause);
  }
}

function parse(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
