import type { ConversationSummary } from "../../db/conversationQueries";
import { t } from "../../foundation/i18n";
import type { Color } from "../../ui/colors";
import type { IconName } from "../../ui/Icon";
import type { ChatAction } from "./chatActions";
import { isUnread } from "./isUnread";

export interface RowAction {
  /** "more" leads to all the others. */
  name: Exclude<ChatAction, "favorite"> | "more";
  label: string;
  icon: IconName;
  color: Color;
}

/** What lies behind a row, from its left edge to its right: two at each. Screen readers offer the same. */
export function rowActions(item: ConversationSummary): RowAction[] {
  const { pinnedAt, archivedAt } = item.conversation;
  return [
    isUnread(item)
      ? { name: "unread", label: t("Read"), icon: "checkmark-done", color: "#3E63DD" }
      : { name: "unread", label: t("Unread"), icon: "mail-unread", color: "#3E63DD" },
    pinnedAt === null
      ? { name: "pin", label: t("Pin"), icon: "pin", color: "#F2994A" }
      : { name: "pin", label: t("Unpin"), icon: "pin-outline", color: "#F2994A" },
    { name: "more", label: t("More"), icon: "ellipsis-horizontal", color: "#687076" },
    archivedAt === null
      ? { name: "archive", label: t("Archive"), icon: "archive", color: "#6E56CF" }
      : { name: "archive", label: t("Unarchive"), icon: "arrow-undo", color: "#6E56CF" },
  ];
}
