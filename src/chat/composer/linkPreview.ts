import { readAtMost } from "../../foundation/readAtMost";
import { normalizeUrl, splitLinks } from "../../model/textLinks";
import { canReadPage } from "../../platform/canReadPage";
import { isWebAddress, type PagePreview, parseLinkPreview } from "./parseLinkPreview";

export const PREVIEW_TIMEOUT_MS = 6000;
/** What names a page stands at its beginning. */
export const PREVIEW_MAX_BYTES = 1024 * 1024;

const ACCEPTED = "text/html,application/xhtml+xml;q=0.9,*/*;q=0.1";

interface FetchOptions {
  signal?: AbortSignal;
  timeoutMs?: number;
  maxBytes?: number;
  fetchImpl?: typeof fetch;
}

/** The link of a text that gets a preview, as an address. */
export function firstUrl(text: string): string | null {
  const link = splitLinks(text).find(({ url }) => url !== undefined)?.url;
  return link === undefined ? null : normalizeUrl(link);
}

/** Asks the site itself: the service must not learn what people link to. Null for whatever has no preview. */
export async function fetchLinkPreview(
  address: string,
  {
    signal,
    timeoutMs = PREVIEW_TIMEOUT_MS,
    maxBytes = PREVIEW_MAX_BYTES,
    fetchImpl = fetch,
  }: FetchOptions = {},
): Promise<PagePreview | null> {
  if (!isWebAddress(address) || !canReadPage(address) || signal?.aborted) return null;
  const request = new AbortController();
  const end = () => request.abort();
  const timer = setTimeout(end, timeoutMs);
  signal?.addEventListener("abort", end);
  try {
    const answer = await fetchImpl(address, {
      headers: { accept: ACCEPTED },
      credentials: "omit", // with cookies, a site could tie all links of a person together
      signal: request.signal,
    });
    if (!answer.ok || !isPage(answer) || Number(answer.headers.get("content-length")) > maxBytes) return null;
    const page = new TextDecoder().decode(await readAtMost(answer, maxBytes));
    return parseLinkPreview(page, answer.url || address);
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", end);
    end(); // also what is still being received
  }
}

function isPage({ headers }: Response): boolean {
  return /text\/html|application\/xhtml\+xml/i.test(headers.get("content-type") ?? "");
}
