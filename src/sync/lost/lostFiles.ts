import { and, eq, ne, or, sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import { attachmentsOf, mediaOf } from "../../db/contentMedia";
import type { AppDatabase } from "../../db/handle";
import { messages } from "../../db/schema/chats";
import { moments } from "../../db/schema/places";
import { pendingUploads } from "../../db/schema/queues";
import { isViewOnce } from "../../media-pipeline/viewOnce";
import type { SyncContext } from "../dependencies";

type Message = typeof messages.$inferSelect;

const THUMB_MIME = "image/jpeg";
/** A file as it was before its upload. */
const UNSEALED = {
  ...{ key: undefined, nonce: undefined },
  ...{ thumbBlobId: undefined, thumbKey: undefined, thumbNonce: undefined },
};

/**
 * For a message of which the service has lost the files: queues them once more, as far as they are kept here. False when
 * they are not, and for a message in the clear: that one may be the service's own, and name any file that was opened here.
 */
export function queueLostFiles(
  { db, stageOpened }: Pick<SyncContext, "db" | "stageOpened">,
  messageId: string,
): boolean {
  const message = db.select().from(messages).where(eq(messages.id, messageId)).get();
  if (!message?.encrypted || message.deletedAt !== null || message.hiddenLocally) return false;
  if (isViewOnce(message.kind) || isNamedElsewhere(db, message)) return false;
  const files = attachmentsOf(message.content);
  const uris = files.length > 0 ? stageOpened(files) : null;
  if (!uris) return false;
  const uploads = files.map((file, index) => {
    const { blobId: id, mime, thumbBlobId, width = 0, height = 0 } = file;
    const [thumbUri] = (thumbBlobId && stageOpened([{ blobId: thumbBlobId, mime: THUMB_MIME }])) || [];
    const thumb = thumbUri ? { uri: thumbUri, mime: THUMB_MIME, width, height } : null;
    const uri = uris[index]!;
    // What moves had none, since it would stand still there.
    const spec = { uri, mime, purpose: "attachment" as const, thumb, animated: !thumbBlobId };
    return { id, messageId, mime, localUri: uri, createdAt: message.clientTs, spec };
  });
  const attachments = files.map((file, index) => ({ ...file, ...UNSEALED, localUri: uris[index] }));
  db.transaction((tx) => {
    tx.update(messages)
      .set({ status: "pending", content: { ...message.content, attachments } })
      .where(eq(messages.id, messageId))
      .run();
    tx.insert(pendingUploads).values(uploads).run();
  });
  return true;
}

/**
 * The service makes up the ids of files. It could give a new one the id of somebody else's photo, and have that sent in
 * its place.
 */
function isNamedElsewhere(db: AppDatabase, { id, content }: Message): boolean {
  const blobIds = mediaOf(content).map(({ blobId }) => blobId);
  const names = blobIds.map((blobId) => sql`instr(${messages.content}, ${blobId}) > 0`);
  const isOther = and(ne(messages.id, id), or(...names));
  const isOfMoment = oneOf(moments.blobId, blobIds);
  return (
    db.select({ id: messages.id }).from(messages).where(isOther).limit(1).get() !== undefined ||
    db.select({ id: moments.id }).from(moments).where(isOfMoment).limit(1).get() !== undefined
  );
}
