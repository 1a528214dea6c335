import { eq } from "drizzle-orm";
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase, Transaction } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import { outbox, pendingUploads, type UploadSpec, type UploadThumb } from "../../db/schema/queues";
import { ftsIndex, searchableText } from "../../db/search";
import type { OpaqueContent } from "../../model/content";
import type { MessageKind } from "../../model/enumerations";
import { uuidv7 } from "../../model/ids";
import type { SyncContext } from "../dependencies";
import { needsNoFiles, withoutPicture } from "../incoming/placeholders";
import { enqueueSend, isSendOf } from "./enqueueSend";
import { filesOf, hasUploads, type UploadQueue } from "./uploads";

export interface OutgoingMessage {
  /** For what may be handed over more than once, and goes out once. */
  id?: string;
  conversationId: string;
  kind: MessageKind;
  /** Files stand in it as placeholders: the id made up here, and where the file lies on this phone. */
  content: OpaqueContent;
  replyToId?: string | null;
  /** One for each placeholder. */
  attachments?: OutgoingFile[];
}

interface OutgoingFile {
  placeholderId: string;
  upload: UploadSpec;
  thumb?: UploadThumb | null;
}

export class Sending {
  constructor(
    private readonly context: Pick<SyncContext, "db" | "clock" | "meId"> & {
      outbox: Pick<SyncContext["outbox"], "drain">;
    },
    private readonly uploads: Pick<UploadQueue, "processUploads">,
    private readonly endTyping: (conversationId: string) => void,
  ) {}

  /** Shown at once, sent when the service can be reached. Answers the message's id. */
  sendMessage(message: OutgoingMessage): string {
    return this.sendMessages([message])[0];
  }

  /** All of them, or none when one can't be written. */
  sendMessages(outgoing: readonly OutgoingMessage[]): string[] {
    const ids = this.context.db.transaction((tx) => outgoing.map((message) => this.write(tx, message)));
    for (const { conversationId } of outgoing) this.endTyping(conversationId);
    this.wake(outgoing.some(({ attachments = [] }) => attachments.length > 0));
    return ids;
  }

  private write(tx: Transaction, outgoing: OutgoingMessage): string {
    const { clock, meId } = this.context;
    const { conversationId, kind, content, replyToId = null, attachments = [] } = outgoing;
    const clientTs = clock.now();
    const { id = uuidv7(clientTs) } = outgoing;
    if (outgoing.id && isThere(tx, id)) return id;
    const message = { id, conversationId, kind, content, replyToId, clientTs };
    const chat = getConversation(tx, conversationId);
    // Counted from now until the service tells when it took the message.
    const expiresAt = chat?.expireSeconds ? clientTs + chat.expireSeconds * 1000 : null;
    tx.insert(messages)
      .values({ ...message, senderId: meId, status: "pending", expiresAt })
      .run();
    ftsIndex(tx, new Map([[id, searchableText(kind, content)]]));
    tx.update(conversations)
      .set({ lastMessageAt: clientTs })
      .where(eq(conversations.id, conversationId))
      .run();
    if (attachments.length === 0) {
      enqueueSend(tx, message);
      return message.id;
    }
    tx.insert(pendingUploads).values(uploadsOf(message, attachments)).run();
    if (needsNoFiles(content)) enqueueSend(tx, { ...message, content: withoutPicture(content) });
    return message.id;
  }

  retryMessage(messageId: string) {
    const { db, clock } = this.context;
    const message = db.select().from(messages).where(eq(messages.id, messageId)).get();
    if (message?.status !== "failed" || message.deletedAt !== null || message.hiddenLocally) return;
    const waitsForFiles = hasUploads(db, messageId);
    db.transaction((tx) => {
      tx.update(messages).set({ status: "pending", serverTs: null }).where(eq(messages.id, messageId)).run();
      if (waitsForFiles) {
        tx.update(pendingUploads)
          .set({ attempts: 0, nextAttemptAt: 0, lastError: null })
          .where(eq(pendingUploads.messageId, messageId))
          .run();
      } else {
        enqueueSend(tx, message, { now: clock.now() });
      }
    });
    this.wake(waitsForFiles);
  }

  private wake(hasFiles: boolean) {
    if (hasFiles) void this.uploads.processUploads();
    void this.context.outbox.drain();
  }
}

/**
 * Takes back what an unsent message still had to do, in the transaction that deletes or hides it. Whoever waits for
 * the message, such as a reply, sees by the missing rows that it won't be sent. The caller releases the files.
 */
export function cancelSend(tx: Transaction, messageId: string): string[] {
  const uploads = tx.delete(pendingUploads).where(eq(pendingUploads.messageId, messageId)).returning().all();
  tx.delete(outbox).where(isSendOf(messageId)).run();
  return uploads.flatMap(filesOf);
}

function isThere(db: AppDatabase, messageId: string): boolean {
  return db.select({ id: messages.id }).from(messages).where(eq(messages.id, messageId)).get() !== undefined;
}

function uploadsOf(message: { id: string; clientTs: number }, attachments: OutgoingFile[]) {
  return attachments.map(({ placeholderId, upload, thumb = null }) => ({
    id: placeholderId,
    messageId: message.id,
    localUri: upload.uri,
    mime: upload.mime,
    createdAt: message.clientTs,
    spec: { ...upload, thumb },
  }));
}
