import { and, asc, eq, gt, lt, lte, notInArray, or } from "drizzle-orm";
import { attachmentsOf } from "../../db/contentMedia";
import type { AppDatabase, Transaction } from "../../db/handle";
import { messages } from "../../db/schema/chats";
import { pendingUploads, type UploadSpec } from "../../db/schema/queues";
import { errorText } from "../../foundation/errorText";
import { isViewOnce } from "../../media-pipeline/viewOnce";
import type { Timer } from "../clock";
import type { SyncContext } from "../dependencies";
import { needsNoFiles, replaceAttachment, swapLocalFile, withoutPicture } from "../incoming/placeholders";
import { queueLostFiles } from "../lost/lostFiles";
import { enqueueSend, markFailed, updateSend } from "./enqueueSend";
import { type UploadedAttachment, uploadAttachment } from "./uploadAttachment";

type PendingUpload = typeof pendingUploads.$inferSelect;
type Message = typeof messages.$inferSelect;

/** The latest time that a date can hold: an upload that failed for good waits for the person to try again. */
export const NEVER_RETRY_AT = 8_640_000_000_000_000;

const MIN_TIMER_MS = 50;
const FIRST_RETRY_MS = 2000;
const MAX_RETRY_MS = 60_000;
/** Of the progress that people see. */
const ENCODING_SHARE = 0.3;

/** Beside them a voice message or a photo would wait for minutes: they have a road of their own. */
const LARGE_BYTES = 5_000_000;
type Road = "small files" | "large files";

/**
 * Brings the files of unsent messages to the service, one at a time on each road, and queues each message with its
 * last file. What is to be done stands in the database alone, so the app may end at any moment.
 */
export class UploadQueue {
  private readonly running = new Set<Road>();
  /** Once each: what is refused all the same stays so. */
  private readonly broughtAgain = new Set<string>();
  private retryTimer: Timer | null = null;

  constructor(private readonly context: SyncContext) {}

  /** A file added while a pass runs is taken up by that pass. Never fails. */
  async processUploads(): Promise<void> {
    await Promise.all([this.process("small files"), this.process("large files")]);
  }

  /** Not counting those that wait for the person. */
  hasWaiting(): boolean {
    const { db } = this.context;
    const isWaiting = lt(pendingUploads.nextAttemptAt, NEVER_RETRY_AT);
    return db.select({ id: pendingUploads.id }).from(pendingUploads).where(isWaiting).get() !== undefined;
  }

  /** What failed without a connection has no reason to wait once there is one. */
  retryNow() {
    const { nextAttemptAt } = pendingUploads;
    this.context.db
      .update(pendingUploads)
      .set({ nextAttemptAt: 0 })
      .where(and(gt(nextAttemptAt, 0), lt(nextAttemptAt, NEVER_RETRY_AT)))
      .run();
    void this.processUploads();
  }

  /** Lets a text go without the picture of its link. */
  giveUpPicture(messageId: string) {
    const { db, releaseFile } = this.context;
    if (!hasUploads(db, messageId)) return;
    const uploads = db.transaction((tx) => {
      changeContent(tx, messageId, withoutPicture);
      const isOfMessage = eq(pendingUploads.messageId, messageId);
      const dropped = tx.delete(pendingUploads).where(isOfMessage).returning().all();
      this.maybeSendAfterUploads(tx, messageId);
      return dropped;
    });
    for (const uri of uploads.flatMap(filesOf)) releaseFile(uri);
  }

  /** A service that went back has lost the files of a message, too. */
  uploadAgain(messageId: string) {
    if (this.broughtAgain.has(messageId)) return;
    this.broughtAgain.add(messageId);
    if (queueLostFiles(this.context, messageId)) void this.processUploads();
  }

  /** Ends the waiting for a retry. An upload on its way sees by itself that the engine has stopped. */
  stop() {
    this.context.clock.clearTimeout(this.retryTimer);
    this.retryTimer = null;
  }

  private async process(road: Road) {
    if (this.running.has(road) || this.context.isStopped()) return;
    this.running.add(road);
    try {
      await this.runPass(road);
      this.running.delete(road);
      this.scheduleUploadRetry();
    } catch (error) {
      this.context.log("upload queue failed", error); // a full disk, mostly
      this.wakeIn(MAX_RETRY_MS);
    } finally {
      this.running.delete(road);
    }
  }

  private async runPass(road: Road) {
    const tried: string[] = [];
    for (let upload = this.nextDue(road, tried); upload; upload = this.nextDue(road, tried)) {
      const isFinished = await this.uploadOne(upload);
      if (this.context.isStopped()) return;
      if (!isFinished) tried.push(upload.id);
    }
  }

  private nextDue(road: Road, tried: string[]): PendingUpload | undefined {
    const { db, clock } = this.context;
    return db
      .select()
      .from(pendingUploads)
      .where(and(isDue(clock.now()), notInArray(pendingUploads.id, tried)))
      .orderBy(asc(pendingUploads.createdAt))
      .all()
      .find((upload) => roadOf(db, upload) === road);
  }

  private scheduleUploadRetry() {
    const { db, clock, isStopped } = this.context;
    this.stop();
    if (isStopped()) return;
    const waiting = db
      .select()
      .from(pendingUploads)
      .where(lt(pendingUploads.nextAttemptAt, NEVER_RETRY_AT))
      .orderBy(asc(pendingUploads.nextAttemptAt))
      .all();
    // A pass that still runs takes up its own by itself.
    const next = waiting.find((upload) => !this.running.has(roadOf(db, upload)));
    if (next) this.wakeIn(Math.min(MAX_RETRY_MS, Math.max(MIN_TIMER_MS, next.nextAttemptAt - clock.now())));
  }

  private wakeIn(ms: number) {
    this.retryTimer ??= this.context.clock.setTimeout(() => {
      this.retryTimer = null;
      void this.processUploads();
    }, ms);
  }

  /** False when the file is to be tried again later. */
  private async uploadOne(upload: PendingUpload): Promise<boolean> {
    const { db, fileExists, releaseFile, onUploadProgress } = this.context;
    const message = messageOf(db, upload.messageId);
    if (!message || isGone(message)) {
      db.delete(pendingUploads).where(eq(pendingUploads.id, upload.id)).run();
      for (const uri of filesOf(upload)) releaseFile(uri);
      return true;
    }
    if (message.status === "sent") {
      this.giveUpPicture(message.id); // the text has left without it while the app was closed
      return true;
    }
    if (!fileExists(upload.localUri)) {
      this.failUpload(upload, "The file is no longer on this phone");
      return true;
    }

    // Before it is made: where a full disk takes no note of it, the whole file would go there again each minute.
    const attempts = upload.attempts + 1;
    db.update(pendingUploads).set({ attempts }).where(eq(pendingUploads.id, upload.id)).run();
    try {
      const spec = await this.encodeOnce(upload);
      const seals = await this.context.sealsMedia(message.conversationId);
      this.assertWanted(upload.id);
      if (isViewOnce(message.kind) && !seals) {
        this.failUpload(upload, "View once needs end-to-end encryption");
        return true;
      }
      const uploaded = await uploadAttachment(this.context, {
        ...{ id: upload.id, spec, seals },
        makesThumb: seals && !spec.animated && !isViewOnce(message.kind) && spec.mime.startsWith("image/"),
        onProgress: (fraction) => {
          const done = spec.compress ? ENCODING_SHARE + (1 - ENCODING_SHARE) * fraction : fraction;
          onUploadProgress(upload.id, done);
        },
        assertWanted: () => this.assertWanted(upload.id),
      });
      this.finish(upload, uploaded);
      await this.keepFiles(spec, uploaded, seals && !isViewOnce(message.kind));
      return true;
    } catch (error) {
      return this.calledOff(upload.id) || this.recordFailure(upload, error);
    } finally {
      onUploadProgress(upload.id, null);
    }
  }

  /** Makes a video smaller, once in its life: that takes long and wears the picture. */
  private async encodeOnce(upload: PendingUpload): Promise<UploadSpec> {
    const { db, compressFile, releaseFile, onUploadProgress, log } = this.context;
    const { id, messageId, localUri } = upload;
    const spec: UploadSpec = { mime: upload.mime, purpose: "attachment", ...upload.spec, uri: localUri };
    if (!spec.compress || spec.compressed) return spec;

    onUploadProgress(id, 0);
    let uri = localUri;
    try {
      const smaller = await compressFile(localUri, id, (fraction) => {
        onUploadProgress(id, ENCODING_SHARE * fraction);
      });
      uri = smaller ?? localUri;
    } catch (error) {
      log("video encode failed, sending the original", error);
    }
    if (this.calledOff(id) && uri !== localUri) releaseFile(uri);
    this.assertWanted(id);

    const encoded = { ...spec, uri, compressed: true };
    db.transaction((tx) => {
      tx.update(pendingUploads).set({ localUri: uri, spec: encoded }).where(eq(pendingUploads.id, id)).run();
      changeContent(tx, messageId, (content) => swapLocalFile(content, id, uri));
    });
    // Only now: until then the stored upload named the first file.
    if (uri !== localUri) releaseFile(localUri);
    return encoded;
  }

  /**
   * One transaction from the placeholder to the queued message. Were the app to end in between, the message would
   * wait for good and hold up every answer to it.
   */
  private finish({ id, messageId }: PendingUpload, { file, thumb }: UploadedAttachment) {
    const { db, outbox } = this.context;
    db.transaction((tx) => {
      changeContent(tx, messageId, (content) => replaceAttachment(content, id, file, thumb));
      tx.delete(pendingUploads).where(eq(pendingUploads.id, id)).run();
      this.maybeSendAfterUploads(tx, messageId);
    });
    void outbox.drain();
  }

  /** By the message's own time: what was written after it may be waiting already. */
  private maybeSendAfterUploads(tx: Transaction, messageId: string) {
    const message = messageOf(tx, messageId);
    if (message?.status !== "pending" || isGone(message) || hasUploads(tx, messageId)) return;
    if (!updateSend(tx, message, { nextAttemptAt: 0 })) enqueueSend(tx, message, { isLate: true });
  }

  /** The sender of a sealed file keeps it open under its new id, in place of downloading it again. */
  private async keepFiles(
    spec: UploadSpec,
    { file, thumb, thumbUri }: UploadedAttachment,
    keepsOpened: boolean,
  ) {
    const { keepOpened, releaseFile, log } = this.context;
    try {
      if (keepsOpened && thumb && thumbUri) await keepOpened(thumb.blob.id, "image/jpeg", thumbUri);
      if (keepsOpened) await keepOpened(file.blob.id, spec.mime, spec.uri);
    } catch (error) {
      log("could not keep an uploaded file", error);
    }
    if (thumbUri) releaseFile(thumbUri);
    releaseFile(spec.uri);
  }

  private recordFailure(upload: PendingUpload, error: unknown): boolean {
    const { db, clock, log } = this.context;
    const reason = errorText(error);
    if (isPermanentUploadError(error)) {
      log("upload rejected", reason);
      this.failUpload(upload, reason);
      return true;
    }
    log("upload failed, will retry", reason);
    const attempts = upload.attempts + 1;
    const waitMs = Math.min(MAX_RETRY_MS, FIRST_RETRY_MS * 2 ** (attempts - 1));
    db.update(pendingUploads)
      .set({ attempts, nextAttemptAt: clock.now() + waitMs, lastError: reason })
      .where(eq(pendingUploads.id, upload.id))
      .run();
    return false;
  }

  /** The upload and its file stay for the person's next try, unless the message can do without. */
  private failUpload({ id, messageId }: PendingUpload, reason: string) {
    const { db, outbox } = this.context;
    if (needsNoFiles(messageOf(db, messageId)?.content ?? {})) {
      this.giveUpPicture(messageId);
    } else {
      db.transaction((tx) => {
        tx.update(pendingUploads)
          .set({ nextAttemptAt: NEVER_RETRY_AT, lastError: reason })
          .where(eq(pendingUploads.id, id))
          .run();
        markFailed(tx, messageId);
      });
    }
    void outbox.drain(); // a reply may have waited for it
  }

  private assertWanted(uploadId: string) {
    if (this.calledOff(uploadId)) throw new Error("The upload was called off");
  }

  private calledOff(uploadId: string): boolean {
    const { db, isStopped } = this.context;
    if (isStopped()) return true;
    return !db
      .select({ id: pendingUploads.id })
      .from(pendingUploads)
      .where(eq(pendingUploads.id, uploadId))
      .get();
  }
}

/** The service looked at the file and won't have it. */
export function isPermanentUploadError(error: unknown): boolean {
  const status = error instanceof Error && "status" in error ? error.status : undefined;
  if (typeof status !== "number" || status === 408 || status === 429) return false;
  return status >= 400 && status <= 499;
}

export function hasUploads(db: AppDatabase, messageId: string): boolean {
  const isOfMessage = eq(pendingUploads.messageId, messageId);
  return db.select({ id: pendingUploads.id }).from(pendingUploads).where(isOfMessage).get() !== undefined;
}

/** What lies ready on this phone for the upload. */
export function filesOf({ localUri, spec }: Pick<PendingUpload, "localUri" | "spec">): string[] {
  return spec?.thumb ? [localUri, spec.thumb.uri] : [localUri];
}

/** Photos and voice messages are small, and their size isn't known before. */
function roadOf(db: AppDatabase, { id, messageId, mime }: PendingUpload): Road {
  const files = attachmentsOf(messageOf(db, messageId)?.content ?? {});
  const size = files.find(({ blobId }) => blobId === id)?.size ?? 0;
  return mime.startsWith("video/") || size > LARGE_BYTES ? "large files" : "small files";
}

/** A time further off than any wait was written before the phone's clock was put back. */
function isDue(now: number) {
  const { nextAttemptAt } = pendingUploads;
  return or(
    lte(nextAttemptAt, now),
    and(gt(nextAttemptAt, now + MAX_RETRY_MS), lt(nextAttemptAt, NEVER_RETRY_AT)),
  );
}

function messageOf(db: AppDatabase, id: string): Message | undefined {
  return db.select().from(messages).where(eq(messages.id, id)).get();
}

function isGone({ deletedAt, hiddenLocally }: Message): boolean {
  return deletedAt !== null || hiddenLocally;
}

function changeContent(
  tx: Transaction,
  messageId: string,
  change: (content: Message["content"]) => Message["content"],
) {
  const message = messageOf(tx, messageId);
  if (!message) return;
  tx.update(messages)
    .set({ content: change(message.content) })
    .where(eq(messages.id, messageId))
    .run();
}
