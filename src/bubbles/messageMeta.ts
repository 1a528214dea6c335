import { t } from "../foundation/i18n";
import { formatTime } from "../ui/dates";
import type { MessageRow, Receipt } from "./messageRow";
import { RECEIPT_LABEL } from "./ReceiptIcon";

/** What stands in small at the end of a message. */
export interface MessageMeta {
  isPinned: boolean;
  isStarred: boolean;
  sentAt: number;
  /** When it disappears. */
  expiresAt: number | null;
  isEdited: boolean;
  time: string;
  /** On own messages. */
  receipt: Receipt | null;
}

export function metaOf({ message, pinned }: MessageRow, receipt: Receipt | null): MessageMeta {
  const isDeleted = message.deletedAt !== null;
  const sentAt = message.serverTs ?? message.clientTs;
  return {
    isPinned: pinned,
    isStarred: message.starredAt !== null,
    sentAt,
    expiresAt: isDeleted ? null : message.expiresAt,
    isEdited: message.editedAt !== null && !isDeleted,
    time: formatTime(sentAt),
    receipt,
  };
}

/** "Ana, 12:34, edited": what a screen reader says of a message beside its text. */
export function spokenMeta({ time, isEdited, receipt }: MessageMeta, senderName: string): string {
  const who = receipt ? t("You") : senderName;
  return [who, time, isEdited && t("edited"), receipt && RECEIPT_LABEL[receipt]].filter(Boolean).join(", ");
}
