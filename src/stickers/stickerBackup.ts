import type { StickerBackup } from "../crypto/binding";
import { STICKERS_LISTED } from "../crypto/keyBackup";
import { db } from "../db/connection";
import { note, noted } from "../db/notes";
import { accountInUse } from "../foundation/accountInUse";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { hasLoadedPrefs, usePrefsStore } from "../foundation/prefs";
import type { GoneSticker, MySticker } from "../foundation/rules/stickerValues";
import { SEALED_MIME, sealedSize } from "../media-pipeline/sealedFile";
import { sealFile } from "../media-pipeline/sealedMedia";
import { releaseStaged } from "../media-pipeline/staging";
import { TooLargeError, uploadFile } from "../media-pipeline/transfer";
import type { BackupEntry } from "../model/keys";
import { LIMITS } from "../model/limits";
import { fileStore } from "../platform/fileStore";
import { type BackedUpSticker, openStickerEntry, sealGoneEntry, sealStickerEntry } from "./backupRecords";
import { stickerFile } from "./myStickers";
import { restoreStickers, resumeRestore } from "./restoreStickers";

/** The person's own stickers in the key backup: their pictures as sealed files, and an entry that opens each. */
export const stickerBackup: StickerBackup = {
  upload: uploadStickers,
  open: openStickerEntry,
  restore: restoreStickers,
};

/**
 * Brings the backup up to date, and answers whether there are more to upload. Stickers come and go meanwhile, so each
 * step looks at the list anew. What the service refuses for good keeps nothing else back.
 */
export async function uploadStickers(recoveryKey: Uint8Array): Promise<boolean> {
  return hasLoadedPrefs() && new Upload(recoveryKey).run();
}

const ENTRIES_AT_ONCE = 50;
/** Sender keys wait for the end of a run, and with it these are in the backup whatever happens to the rest. */
const PICTURES_IN_A_RUN = 20;

class Upload {
  private readonly account = accountInUse();
  private refusal: ApiError | null = null;

  constructor(private readonly recoveryKey: Uint8Array) {}

  async run(): Promise<boolean> {
    listAllInNewBackup();
    resumeRestore().catch(() => {}); // a later run tries again
    await this.withdrawDeleted();
    const hasMore = await this.uploadNew();
    await this.listUploaded();
    if (this.refusal && !hasMore) throw this.refusal;
    return hasMore;
  }

  private async withdrawDeleted() {
    const deleted = usePrefsStore.getState().goneStickers;
    for (let start = 0; start < deleted.length; start += ENTRIES_AT_ONCE) {
      const part = deleted.slice(start, start + ENTRIES_AT_ONCE);
      await this.put(part.map(({ id }) => sealGoneEntry(this.recoveryKey, id)));
      const withdrawn = new Set<GoneSticker>();
      for (const sticker of part) if (await this.deleteCopy(sticker.blob)) withdrawn.add(sticker);
      if (withdrawn.size === 0) continue; // a change of the list would begin another run
      const { goneStickers, set } = usePrefsStore.getState();
      set({ goneStickers: goneStickers.filter((sticker) => !withdrawn.has(sticker)) });
    }
  }

  /** Answers whether some are left. */
  private async uploadNew(): Promise<boolean> {
    const tried = new Set<string>();
    const isNext = ({ id, backup }: MySticker) => !backup && !tried.has(id);
    for (let uploaded = 0; ; ) {
      const sticker = usePrefsStore.getState().myStickers.find(isNext);
      if (!sticker || uploaded === PICTURES_IN_A_RUN) return sticker !== undefined;
      tried.add(sticker.id);
      const backup = await this.uploadCopy(sticker);
      if (!backup) continue;
      uploaded++;
      const { myStickers, goneStickers, set } = usePrefsStore.getState();
      if (myStickers.some(({ id }) => id === sticker.id)) {
        set({ myStickers: myStickers.map((one) => (one.id === sticker.id ? { ...one, backup } : one)) });
      } else {
        set({ goneStickers: [...goneStickers, { id: sticker.id, blob: backup.blob }] });
      }
    }
  }

  private async listUploaded() {
    for (;;) {
      const part = usePrefsStore.getState().myStickers.filter(isUnlisted).slice(0, ENTRIES_AT_ONCE);
      if (part.length === 0) return;
      await this.put(part.map((sticker) => sealStickerEntry(this.recoveryKey, sticker)));
      setListed(part, true);
    }
  }

  /** Null when that is not possible, now or ever. */
  private async uploadCopy(sticker: MySticker): Promise<BackedUpSticker["backup"] | null> {
    const place = stickerFile(sticker);
    const size = fileStore.size(place);
    if (size === null) {
      const { myStickers, set } = usePrefsStore.getState();
      set({ myStickers: myStickers.filter(({ id }) => id !== sticker.id) });
      return null;
    }
    if (sealedSize(size) > LIMITS.MAX_STICKER_BLOB_BYTES) {
      this.refusal = new TooLargeError();
      return null;
    }
    // Only a full disk or the like: the next run tries again.
    const sealed = await this.after(sealFile(place, `sticker-${sticker.id}`).catch(() => null));
    if (!sealed) return null;
    const { uri, key, nonce } = sealed;
    try {
      const blob = await this.unlessRefused(uploadFile({ uri, mime: SEALED_MIME, purpose: "sticker" }));
      return blob && { blob: blob.id, key, nonce, listed: false };
    } finally {
      releaseStaged(uri);
    }
  }

  private async deleteCopy(blobId: string): Promise<boolean> {
    const deletion = api.media.deleteSticker(blobId).catch((error) => {
      if (!(error instanceof ApiError && error.status === 404)) throw error;
    });
    return (await this.unlessRefused(deletion.then(() => true))) ?? false;
  }

  private put(entries: BackupEntry[]) {
    return this.after(api.keys.putBackup({ entries }));
  }

  private async unlessRefused<Answer>(request: Promise<Answer>): Promise<Answer | null> {
    try {
      return await this.after(request);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      this.refusal = error;
      return null;
    }
  }

  /** Whoever signs in next has stickers of their own. */
  private async after<Answer>(work: Promise<Answer>): Promise<Answer> {
    const answer = await work;
    if (!this.account.isCurrent()) throw new Error("The account changed meanwhile");
    return answer;
  }
}

/** A backup under new keys, or one that the service lost, knows none of them. */
function listAllInNewBackup() {
  if (noted(db, STICKERS_LISTED) !== null) return;
  setListed(usePrefsStore.getState().myStickers, false);
  note(db, STICKERS_LISTED, "1");
}

function setListed(stickers: MySticker[], listed: boolean) {
  const ids = new Set(stickers.map(({ id }) => id));
  const { myStickers, set } = usePrefsStore.getState();
  const changed = ({ id, backup }: MySticker) => ids.has(id) && backup && { backup: { ...backup, listed } };
  if (ids.size > 0) set({ myStickers: myStickers.map((one) => ({ ...one, ...changed(one) })) });
}

function isUnlisted(sticker: MySticker): sticker is BackedUpSticker {
  return sticker.backup !== undefined && !sticker.backup.listed;
}

function isRefusal(error: unknown): error is ApiError {
  if (!(error instanceof ApiError)) return false;
  return error.status >= 400 && error.status < 500 && ![401, 408, 429].includes(error.status);
}
