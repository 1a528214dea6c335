import { getApiToken } from "../foundation/api";
import { apiUrl } from "../foundation/serverAddress";
import { isSafeBlobId } from "../model/blobId";

// Apart from the transfers: every picture needs these, also on the first page.

/** `thumb` names the small picture that the service made of a plain photo or video. */
export function mediaUrl(blobId: string, { thumb = false } = {}): string {
  // Views ask while they draw, so an id that would change the path gives an address without a file.
  const name = isSafeBlobId(blobId) ? blobId : "unknown";
  return `${apiUrl()}/v1/media/${name}${thumb ? "/thumb" : ""}`;
}

export function mediaHeaders(): Record<string, string> {
  const token = getApiToken();
  return token ? { authorization: `Bearer ${token}` } : {};
}
