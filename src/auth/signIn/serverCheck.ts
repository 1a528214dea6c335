import { ApiError } from "../../foundation/api";
import { msg } from "../../foundation/i18n";

const TIMEOUT_MS = 6000;

/** Fails unless a service of our kind answers there. Not through the REST client: that speaks to the one in use. */
export async function checkServer(address: string) {
  const answer = await ask(`${address}/v1/healthz`);
  if (answer?.ok !== true) throw new Error(msg("That address did not answer like a Tolvex server"));
}

/** Null for an answer that no service of ours gives. */
async function ask(url: string): Promise<{ ok?: unknown } | null> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), TIMEOUT_MS);
  try {
    const response = await fetch(url, { signal: limit.signal });
    const text = await response.text();
    return response.ok ? parse(text) : null;
  } catch (cause) {
    throw new ApiError(0, "network", "Could not reach the server", cause);
  } finally {
    clearTimeout(timer);
  }
}

function parse(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
