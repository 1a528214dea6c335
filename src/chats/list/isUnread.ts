import type { ConversationSummary } from "../../db/conversationQueries";

/** Looks unread in the lists: for new messages, or because its owner marked it so. */
export function isUnread({
  unread,
  conversation,
}: Pick<ConversationSummary, "unread"> & { conversation: { markedUnread: boolean } }): boolean {
  return unread > 0 || conversation.markedUnread;
}
