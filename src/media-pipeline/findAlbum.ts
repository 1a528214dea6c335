import { sql } from "drizzle-orm";
import { attachmentsOf, previewOf, type StoredAttachment } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import { getMessage } from "../db/messageQueries";
import { messages } from "../db/schema/chats";
import { isSafeBlobId } from "../model/blobId";
import { isViewOnce } from "./viewOnce";

type MediaKind = "image" | "video";

export interface Album {
  /** Null for a file that no message shows. */
  conversationId: string | null;
  messageId: string | null;
  items: { attachment: StoredAttachment; kind: MediaKind }[];
  /** Where the file stands that was asked for. */
  index: number;
}

const MOST_MESSAGES = 5; // the same file can have been forwarded

export function mediaKindOf(
  { mime }: Pick<StoredAttachment, "mime">,
  fallback: MediaKind = "image",
): MediaKind {
  if (mime.startsWith("video/")) return "video";
  return mime.startsWith("image/") ? "image" : fallback;
}

/** The photos and videos of the message that holds this file, for paging through them. */
export function findAlbum(db: AppDatabase, blobId: string): Album | null {
  for (const { id: messageId, kind, content, conversationId } of messagesWith(db, blobId)) {
    if (isViewOnce(kind)) continue;
    if (kind === "image" || kind === "video") {
      const items = itemsOf(kind, content, blobId);
      const index = items.findIndex(({ attachment }) => attachment.blobId === blobId);
      if (index >= 0) return { conversationId, messageId, items, index };
    }
    const preview = previewOf(content)?.image;
    const attachment = [...attachmentsOf(content), ...(preview ? [preview] : [])].find(
      (file) => file.blobId === blobId,
    );
    if (attachment) {
      return {
        conversationId,
        messageId: null,
        items: [{ attachment, kind: mediaKindOf(attachment) }],
        index: 0,
      };
    }
  }
  return null;
}

export function albumOf(db: AppDatabase, messageId: string, index: number): Album | null {
  const message = getMessage(db, messageId);
  if (!message || isViewOnce(message.kind)) return null;
  const items = itemsOf(message.kind === "video" ? "video" : "image", message.content);
  return items[index] ? { conversationId: message.conversationId, messageId, items, index } : null;
}

/** The same file as the message has it now: one's own get other names and places once they are uploaded. */
export function itemNow(db: AppDatabase, { messageId, items }: Album, place: number): Album["items"][number] {
  const message = messageId && getMessage(db, messageId);
  const now = message ? itemsOf(message.kind === "video" ? "video" : "image", message.content) : [];
  return now.length === items.length ? now[place] : items[place];
}

function itemsOf(kind: MediaKind, content: unknown, wantedId?: string): Album["items"] {
  return attachmentsOf(content)
    .filter((file) => file.blobId === wantedId || /^(image|video)\//.test(file.mime))
    .map((attachment) => ({ attachment, kind: mediaKindOf(attachment, kind) }));
}

export function messagesWith(db: AppDatabase, blobId: string) {
  // An id without signs of its own stands for nothing else in a search.
  if (!isSafeBlobId(blobId)) return [];
  const { id, conversationId, kind, content } = messages;
  return db
    .select({ id, conversationId, kind, content })
    .from(messages)
    .where(sql`instr(${content}, ${blobId}) > 0`)
    .limit(MOST_MESSAGES)
    .all();
}
