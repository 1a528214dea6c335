/*
 * Turns a chat's last message into one line of text, trying the special cases first and adding the
 * author's name at the end.
 */
import { callText, isCallMessage, isSystemMessage, systemText } from "../../bubbles/notices";
import type { ConversationSummary } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { CallContent } from "../../model/content";
import { previewText } from "../../model/contentRules";

/** What a chat's row says about its last message. */
export function chatPreview(
  { conversation, lastMessage }: ConversationSummary,
  usersById: ReadonlyMap<string, User>,
  meId: string,
): string {
  if (!lastMessage) return t("No messages yet");
  const { kind, content, senderId, deletedAt } = lastMessage;
  // Notices and calls return before the author is added, so they never get a name in front, not
  // even in groups.
  if (isSystemMessage(lastMessage)) return systemText(content, usersById, meId);
  if (isCallMessage(lastMessage)) return callText(content as CallContent, meId);

  const body = deletedAt ? t("Message deleted") : previewText(kind, content, t);
  if (conversation.kind === "direct") return body;
  // A sender missing from `usersById` leaves the author undefined, and the text then stands alone
  // without a colon.
  const author = senderId === meId ? t("You") : usersById.get(senderId)?.displayName;
  return author ? `${author}: ${body}` : body;
}
