import type { AppDatabase } from "../../db/handle";
import { type Album, albumOf, findAlbum } from "../../media-pipeline/findAlbum";
import { isOwnTemp, isStaged } from "../../media-pipeline/staging";
import { isSafeBlobId } from "../../model/blobId";

/** As the address has them: links from outside lead here too, and a parameter that stands there twice is a list. */
export type MediaParams = Partial<
  Record<"blobId" | "kind" | "localUri" | "mime" | "messageId" | "place", unknown>
>;

/** What to page through, beginning with this file. Null when it can't be one. */
export function albumFrom(db: AppDatabase, params: MediaParams): Album | null {
  const { blobId, kind, localUri, mime, messageId, place } = params;
  if (!isSafeBlobId(blobId)) return null;
  // One's own photo gets another name when it is uploaded, perhaps while its page opens.
  const found = findAlbum(db, blobId) ?? albumOf(db, String(messageId), Number(place));
  if (found) return found;
  const attachment = {
    blobId,
    mime: typeof mime === "string" ? mime : "",
    size: 0,
    ...(isOwnFile(localUri) && { localUri }),
  };
  return {
    conversationId: null,
    messageId: null,
    items: [{ attachment, kind: kind === "video" ? "video" : "image" }],
    index: 0,
  };
}

/** Nothing else on the phone may be shown, and then shared, because a link names it. */
function isOwnFile(address: unknown): address is string {
  if (typeof address !== "string") return false;
  try {
    return isStaged(address) || isOwnTemp(address);
  } catch {
    return false; // no address at all
  }
}
