import { attachmentsOf, type StoredAttachment } from "../db/contentMedia";
import { t } from "../foundation/i18n";
import { VIEW_ONCE_KEPT_MS, type ViewOnceMedia } from "../model/content";
import { isJsonObject } from "../model/json";

export const VIEW_ONCE_KIND = "viewonce";

/** What stays of a message whose media is gone: nothing in it leads to the file any more. */
interface ClearedViewOnce {
  type: typeof VIEW_ONCE_KIND;
  media?: ViewOnceMedia;
  cleared: true;
}

export interface ViewOnceState {
  messageId: string;
  conversationId: string;
  media: ViewOnceMedia | null;
  mine: boolean;
  status: "pending" | "sent" | "failed";
  sentAt: number;
  /** Not a group. */
  direct: boolean;
  /** Of my own message: how many others got it and share read receipts. */
  recipients: number;
  /** Oldest first, without the sender's own. */
  opens: { userId: string; openedAt: number }[];
  openedByMe: boolean;
  expired: boolean;
  /** Of my own message, while its upload waits. */
  uploadId: string | null;
  /** Only while the media can still be opened here. */
  file: StoredAttachment | null;
  deleted: boolean;
}

export function isViewOnce(kind: string): boolean {
  return kind === VIEW_ONCE_KIND;
}

export function isClearedViewOnce(content: unknown): boolean {
  return isJsonObject(content) && content.type === VIEW_ONCE_KIND && content.cleared === true;
}

export function clearedViewOnce(content: unknown): ClearedViewOnce {
  const media = viewOnceMediaOf(content);
  return { type: VIEW_ONCE_KIND, ...(media && { media }), cleared: true };
}

export function viewOnceMediaOf(content: unknown): ViewOnceMedia | null {
  const media = isJsonObject(content) ? content.media : null;
  return media === "image" || media === "video" ? media : null;
}

/** The sealed file to open; without its keys there is nothing to see. */
export function viewOnceFileOf(content: unknown): StoredAttachment | null {
  const file = attachmentsOf(content)[0];
  return file?.key && file.nonce ? file : null;
}

/** When the media goes unseen; null while the service has not yet taken the message. */
export function viewOnceExpiresAt(serverTs: number | null): number | null {
  return serverTs === null ? null : serverTs + VIEW_ONCE_KEPT_MS;
}

/** What became of the media; null while it can be opened. */
export function viewOnceStatus(state: ViewOnceState): string | null {
  return state.mine ? sentStatus(state) : receivedStatus(state);
}

/** Nobody will open it any more: not I, or when I sent it, none of the others. */
export function isViewOnceOver(state: ViewOnceState): boolean {
  const { mine, file, status, opens, expired } = state;
  if (!mine) return !file;
  return status === "sent" && (isOpenedByAll(state) || (opens.length === 0 && expired));
}

export function viewOnceLabel(state: ViewOnceState): string {
  const label = state.media === "video" ? t("View-once video") : t("View-once photo");
  const status = viewOnceStatus(state);
  return status ? `${label}, ${status.toLowerCase()}` : label;
}

export function mediaWord(media: ViewOnceMedia | null): string {
  return media === "video" ? t("Video") : t("Photo");
}

function receivedStatus({ file, expired, openedByMe }: ViewOnceState): string | null {
  if (file) return null;
  return expired && !openedByMe ? t("Expired") : t("Opened");
}

function sentStatus(state: ViewOnceState): string {
  const { status, opens, recipients, expired } = state;
  if (status === "pending") return t("Sending…");
  if (status === "failed") return t("Not sent");
  if (opens.length === 0) return expired ? t("Expired") : t("Sent");
  if (isOpenedByAll(state)) return t("Opened");
  return t("Opened by {opened} of {recipients}", { opened: opens.length, recipients });
}

function isOpenedByAll({ opens, direct, recipients }: ViewOnceState): boolean {
  return opens.length > 0 && (direct || opens.length >= recipients);
}
