import { and, eq, isNotNull, isNull, or, sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { forgetNotes } from "../db/notes";
import { messages } from "../db/schema/chats";
import { senderKeys } from "../db/schema/encryption";
import type { BackupEntry, KeyBackupPage } from "../model/keys";
import { openKeyEntry, openMarkEntry, sealKeyEntry, sealMarkEntry } from "./backupEntries";
import type { E2eeJob, E2eePhone } from "./binding";
import { mirrorSenderKeys } from "./keyMirror";
import { keyWhere, type Opener } from "./opening";
import { restoreKeys, restoreMarks } from "./restoring";
import type { E2eeSession } from "./session";

const BACKUP_BATCH = 200;
/** Gathers a burst of changes into one upload. */
const BACKUP_DELAY_MS = 2000;

/** Stands in the database once the backup in use has been told of the person's own stickers. */
export const STICKERS_LISTED = "stickers.listed";

/**
 * Keeps the sender keys, and the user's marks on messages, in a backup at the service that only the recovery key
 * opens. There is one timer and one upload at a time, and none begins while the backup is being restored.
 */
export class KeyBackup {
  private timer: ReturnType<typeof setTimeout> | null = null;
  private upload: Promise<void> | null = null;
  private restores = 0;
  private isHeld = false;

  constructor(
    private readonly phone: E2eePhone,
    private readonly opener: Opener,
  ) {}

  schedule(delayMs = BACKUP_DELAY_MS) {
    this.timer ??= setTimeout(() => {
      this.timer = null;
      this.uploadNow().catch((error: unknown) => this.phone.log("backup failed", error));
    }, delayMs);
  }

  uploadNow(): Promise<void> {
    if (this.restores > 0 || this.isHeld) return Promise.resolve();
    this.upload ??= this.uploadAll().finally(() => {
      this.upload = null;
    });
    return this.upload;
  }

  /** While a restore is due, an upload would replace what is about to be restored. */
  hold(isHeld: boolean) {
    this.isHeld = isHeld;
    if (!isHeld) this.schedule();
  }

  /** The count is that of the sender keys found. */
  async restore(db: AppDatabase, session: E2eeSession, firstPage?: KeyBackupPage): Promise<number> {
    this.restores++;
    try {
      return await this.restorePages(db, session, firstPage);
    } finally {
      this.restores--;
      if (this.restores === 0) this.schedule();
    }
  }

  private async uploadAll() {
    for (;;) {
      const job = this.phone.startJob();
      // The end of a restore schedules the next upload.
      if (!job || this.restores > 0 || this.isHeld) return;
      if ((await this.uploadKeys(job)) || (await this.uploadMarks(job))) continue;
      try {
        if (await job.binding.stickers?.upload(job.session.recoveryKey)) continue;
      } catch (error) {
        this.phone.log("sticker backup failed", error);
      }
      return;
    }
  }

  /** False when there was nothing to upload. */
  private async uploadKeys(job: E2eeJob): Promise<boolean> {
    const { db, session } = job;
    const keys = db.select().from(senderKeys).where(eq(senderKeys.backedUp, false)).limit(BACKUP_BATCH).all();
    if (keys.length === 0) return false;
    const entries = keys.map((key) => sealKeyEntry(session.recoveryKey, key));
    if (!(await this.save(job, entries))) return true;
    db.transaction((tx) => {
      for (const key of keys) {
        // An earlier position of the key, or another key in its place, may have come since.
        const isUploaded = and(
          keyWhere(key.conversationId, key.senderDeviceId, key.keyId),
          eq(senderKeys.baseChainKey, key.baseChainKey),
        );
        tx.update(senderKeys).set({ backedUp: true }).where(isUploaded).run();
      }
    });
    return true;
  }

  private async uploadMarks(job: E2eeJob): Promise<boolean> {
    const { db, session } = job;
    const marks = db
      .select({ messageId: messages.id, starredAt: messages.starredAt, hidden: messages.hiddenLocally })
      .from(messages)
      .where(sql`${messages.marksBackedUp} = 0`) // word for word as in the partial index
      .limit(BACKUP_BATCH)
      .all();
    if (marks.length === 0) return false;
    const entries = marks.map((mark) => sealMarkEntry(session.recoveryKey, mark));
    if (!(await this.save(job, entries))) return true;
    db.transaction((tx) => {
      for (const { messageId, starredAt, hidden } of marks) {
        const isUploaded = and(
          eq(messages.id, messageId),
          sql`${messages.starredAt} is ${starredAt}`,
          eq(messages.hiddenLocally, hidden),
        );
        tx.update(messages).set({ marksBackedUp: true }).where(isUploaded).run();
      }
    });
    return true;
  }

  /**
   * False when the upload doesn't count and is to be done again: the keys it was sealed with were replaced
   * meanwhile, or a restore began, whose pages may be older. Marks that still wait for their upload are safe
   * from those.
   */
  private async save(job: E2eeJob, entries: BackupEntry[]): Promise<boolean> {
    await this.phone.keys.putBackup({ entries });
    return job.isCurrent && this.restores === 0;
  }

  private async restorePages(db: AppDatabase, session: E2eeSession, firstPage?: KeyBackupPage) {
    const stickers: unknown[] = [];
    let count = 0;
    let page = firstPage ?? (await this.phone.keys.backup());
    for (;;) {
      if (this.phone.session() !== session) return count;
      const { keys, marks, others } = openPage(session.recoveryKey, page);
      db.transaction((tx) => {
        restoreKeys(tx, keys);
        restoreMarks(tx, marks);
      });
      count += keys.length;
      stickers.push(...this.openStickers(session.recoveryKey, others));
      if (!page.nextCursor) break;
      page = await this.phone.keys.backup(page.nextCursor);
    }
    this.opener.retryUndecryptable(db);
    mirrorSenderKeys(db);
    this.restoreStickers(stickers);
    return count;
  }

  private openStickers(recoveryKey: Uint8Array, entries: BackupEntry[]): unknown[] {
    const hooks = this.phone.binding?.stickers;
    if (!hooks) return [];
    return entries.map((entry) => hooks.open(recoveryKey, entry)).filter((sticker) => sticker !== null);
  }

  /** Their pictures take a while; nobody waits for them. */
  private restoreStickers(stickers: unknown[]) {
    if (stickers.length === 0) return;
    const restored = this.phone.binding?.stickers?.restore(stickers);
    restored?.catch((error: unknown) => this.phone.log("sticker restore failed", error));
  }
}

/** For a new backup, or one that the service lost: everything goes up again. */
export function markAllForBackup(db: AppDatabase) {
  const isDeletedForMe = and(
    eq(messages.hiddenLocally, true),
    isNull(messages.expiresAt),
    isNull(messages.deletedAt),
  );
  db.transaction((tx) => {
    tx.update(senderKeys).set({ backedUp: false }).run();
    tx.update(messages)
      .set({ marksBackedUp: false })
      .where(or(isNotNull(messages.starredAt), isDeletedForMe))
      .run();
    forgetNotes(tx, STICKERS_LISTED);
  });
}

function openPage(recoveryKey: Uint8Array, { entries }: KeyBackupPage) {
  const keys = [];
  const marks = [];
  const others = [];
  for (const entry of entries) {
    const key = openKeyEntry(recoveryKey, entry);
    const mark = key ? null : openMarkEntry(recoveryKey, entry);
    if (key) keys.push(key);
    else if (mark) marks.push(mark);
    else others.push(entry);
  }
  return { keys, marks, others };
}
