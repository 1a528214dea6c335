import { oneOf } from "../../db/batches";
import { type MediaRef, mediaOf } from "../../db/contentMedia";
import type { AppDatabase } from "../../db/handle";
import { messages } from "../../db/schema/chats";
import type { SyncContext } from "../dependencies";

/**
 * Notes which files these messages have. Call the answer after a change: it drops the local copies of those that no
 * message shows any more.
 */
export function watchMedia(
  { db, forgetMedia }: Pick<SyncContext, "db" | "forgetMedia">,
  messageIds: string[],
): () => void {
  if (messageIds.length === 0) return () => {};
  const before = storedContents(db, messageIds)
    .map(({ id, content }) => ({ id, media: mediaOf(content) }))
    .filter(({ media }) => media.length > 0);
  if (before.length === 0) return () => {};

  return () => {
    const after = new Map(storedContents(db, messageIds).map((message) => [message.id, message]));
    const gone = before.flatMap(({ id, media }) => {
      const message = after.get(id);
      return message ? media.filter((file) => !shows(message, file)) : [];
    });
    if (gone.length > 0) forgetMedia(gone);
  };
}

function storedContents(db: AppDatabase, ids: string[]) {
  const { id, content, deletedAt, hiddenLocally } = messages;
  return db.select({ id, content, deletedAt, hiddenLocally }).from(messages).where(oneOf(id, ids)).all();
}

function shows(message: ReturnType<typeof storedContents>[number], { blobId }: MediaRef): boolean {
  const isGone = message.deletedAt !== null || message.hiddenLocally;
  return !isGone && mediaOf(message.content).some((file) => file.blobId === blobId);
}
