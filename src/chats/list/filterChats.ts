import type { ConversationSummary } from "../../db/conversationQueries";
import { msg } from "../../foundation/i18n";
import { isUnread } from "./isUnread";

/** In the order of the chips. */
export const CHAT_FILTERS = [
  { id: "all", label: msg("All\u0004chat filter") },
  { id: "unread", label: msg("Unread\u0004chat filter") },
  { id: "favorites", label: msg("Favorites") },
  { id: "groups", label: msg("Groups") },
] as const;

export type ChatFilter = (typeof CHAT_FILTERS)[number]["id"];

/** The open chat stays among the unread ones: beside the list, it would vanish while it is read. */
export function filterChats(
  items: ConversationSummary[],
  filter: ChatFilter,
  openChatId: string | null,
): ConversationSummary[] {
  switch (filter) {
    case "unread":
      return items.filter((item) => isUnread(item) || item.conversation.id === openChatId);
    case "favorites":
      return items.filter(({ conversation }) => conversation.favoriteAt !== null);
    case "groups":
      return items.filter(({ conversation }) => conversation.kind === "group");
    default:
      return items;
  }
}
