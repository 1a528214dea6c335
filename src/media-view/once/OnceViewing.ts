import type { AppDatabase } from "../../db/handle";
import { ApiError, apiFetch } from "../../foundation/api";
import { t } from "../../foundation/i18n";
import { forgetMedia } from "../../media-pipeline/mediaCache";
import { openSealed, type SealedBlob, sealedMain } from "../../media-pipeline/sealedMedia";
import { clearViewOnce, recordOwnOpen } from "../../media-pipeline/viewOnceOpens";
import { reportViewOnceOpens } from "../../media-pipeline/viewOnceReports";
import { viewOnceView } from "../../media-pipeline/viewOnceView";
import {
  claimViewer,
  isClaimed,
  releaseViewer,
  startShowing,
  stopShowing,
} from "../../media-pipeline/viewOnceViewers";
import { isSafeBlobId } from "../../model/blobId";
import { whyClosed } from "./whyClosed";

export type OncePhase =
  | { name: "opening" }
  /** In "loading" its view has the file, but nothing of it may be seen yet. */
  | { name: "loading" | "showing"; uri: string }
  /** For good. */
  | { name: "closed"; why: string }
  | { name: "failed" };

interface OnceMessage {
  db: AppDatabase;
  messageId: string;
  meId: string;
}

/**
 * One look at a view-once photo or video. It counts as opened at the moment when there is something to see, neither
 * earlier nor later: whatever fails or is closed before leaves it to be opened again, and a crash after it does not.
 */
export class OnceViewing {
  /** The plain copy on this phone. */
  private opened: { file: SealedBlob; uri: string } | null = null;
  private isOver = false;
  isShowing = false;

  /** Null while another viewer has the message open. */
  static begin(message: OnceMessage, onPhase: (phase: OncePhase) => void): OnceViewing | null {
    return claimViewer(message.messageId) ? new OnceViewing(message, onPhase) : null;
  }

  private constructor(
    private readonly message: OnceMessage,
    private readonly onPhase: (phase: OncePhase) => void,
  ) {}

  /** Again after a failure. */
  async open() {
    const file = this.fileToOpen();
    if (!file) return;
    this.onPhase({ name: "opening" });
    if (!(await this.isStillClosed(file))) return;

    const uri = await openSealed(file).catch(() => null);
    if (this.isOver) {
      // The next viewer of the message waits for the same copy.
      if (!isClaimed(this.message.messageId)) forgetMedia([file]);
      return;
    }
    if (uri) this.opened = { file, uri };
    // A long video gives another device the time to show it, and word of that can be late.
    if (!(await this.isStillClosed(file)) || !this.fileToOpen()) return;
    this.onPhase(uri ? { name: "loading", uri } : { name: "failed" });
  }

  /** Its view is ready to show it. */
  reveal() {
    // By now another device may have opened it.
    if (this.isOver || this.isShowing || !this.fileToOpen() || !this.opened) return;
    const { db, messageId, meId } = this.message;
    recordOwnOpen(db, messageId, meId);
    startShowing(messageId);
    this.isShowing = true;
    // Not only when it closes: until the service knows, it lets other devices open it too.
    void reportViewOnceOpens(db, meId);
    this.onPhase({ name: "showing", uri: this.opened.uri });
  }

  /** Its view can't show it. */
  fail() {
    if (this.isOver || this.isShowing) return;
    this.forgetCopy();
    // Another device may have opened it, which took the file from under the view.
    if (this.fileToOpen()) this.onPhase({ name: "failed" });
  }

  close() {
    if (this.isOver) return;
    const { db, messageId, meId } = this.message;
    this.isOver = true;
    releaseViewer(messageId);
    this.forgetCopy();
    if (!this.isShowing) return;
    stopShowing(messageId);
    forgetMedia(clearViewOnce(db, messageId));
    void reportViewOnceOpens(db, meId);
    // When another page covers it, it stays behind.
    this.onPhase({ name: "closed", why: whyClosed(viewOnceView(db, messageId, meId)) });
  }

  /** Null, with the reason told, when there is none any more. */
  private fileToOpen(): SealedBlob | null {
    const { db, messageId, meId } = this.message;
    const view = viewOnceView(db, messageId, meId);
    const file = view?.file && sealedMain(view.file);
    if (file && isSafeBlobId(file.blobId)) return file;
    this.forgetCopy();
    this.onPhase({ name: "closed", why: whyClosed(view) });
    return null;
  }

  /** The service knows first when another device of the same person has opened it. */
  private async isStillClosed({ blobId }: SealedBlob): Promise<boolean> {
    try {
      await apiFetch(`/media/${blobId}/meta`);
    } catch (error) {
      if (!this.isOver) this.refuse(error);
      return false;
    }
    return !this.isOver;
  }

  private refuse(error: unknown) {
    // Only by the service's own word: a network's login page may answer with the same status.
    if (!(error instanceof ApiError && ["forbidden", "not_found"].includes(error.code))) {
      return this.onPhase({ name: "failed" });
    }
    const { db, messageId, meId } = this.message;
    const isVideo = viewOnceView(db, messageId, meId)?.media === "video";
    this.forgetCopy();
    forgetMedia(clearViewOnce(db, messageId));
    this.onPhase({
      name: "closed",
      why: isVideo
        ? t("This view-once video was already opened.")
        : t("This view-once photo was already opened."),
    });
  }

  private forgetCopy() {
    if (this.opened) forgetMedia([this.opened.file]);
    this.opened = null;
  }
}
