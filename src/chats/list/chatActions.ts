/*
 * Carries out what a person chooses for a chat in a list. `allowsAction` answers beforehand
 * whether a pin still fits, and `runChatAction` turns the choice into a change request, sends it
 * and shows a toast. The second does not check the pin limit itself, so the first has to be asked
 * before it.
 */
import type { ConversationSummary } from "../../db/conversationQueries";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import type { OrganizeRequest } from "../../model/conversations";
import { LIMITS } from "../../model/limits";
import { getEngine } from "../../sync/engineInUse";
import { toast } from "../../ui/toast";
import { organizeChat } from "../organizeChat";
import { isUnread } from "./isUnread";

export type ChatAction = "pin" | "archive" | "favorite" | "unread";

/** Whether the list with that many pinned chats takes this action; says so when it does not. */
export function allowsAction(item: ConversationSummary, action: ChatAction, pinnedCount: number): boolean {
  const { MAX_PINNED_CHATS } = LIMITS;
  // Only a new pin can be refused. Unpinning passes even when the list is full, and a count equal
  // to the limit already refuses the next pin.
  if (action !== "pin" || item.conversation.pinnedAt !== null || pinnedCount < MAX_PINNED_CHATS) return true;
  toast(t("You can pin up to {MAX_PINNED_CHATS} chats", { MAX_PINNED_CHATS }), "error");
  return false;
}

/** Turns the mark the other way, and tells how that went. */
export async function runChatAction(item: ConversationSummary, action: ChatAction, meId: string) {
  const { id } = item.conversation;
  const { change, done } = changeFor(item, action);
  try {
    // Compared with `false` exactly, because the other actions leave `unread` undefined. A chat
    // with 3 new messages and no mark is only marked read here; one with 0 new messages and a mark
    // also goes through `organizeChat`, which takes the mark off.
    if (change.unread === false) getEngine().markRead(id);
    // What is only read needs no answer, so it works without a connection.
    if (change.unread !== false || item.conversation.markedUnread) await organizeChat(id, change, meId);
    if (done) toast(done, "success");
  } catch (error) {
    toast(errorMessage(error), "error");
  }
}

/**
 * Works out the opposite of the chat's present state, where a null timestamp means that the mark
 * is off.
 */
function changeFor(
  item: ConversationSummary,
  action: ChatAction,
): { change: OrganizeRequest; done?: string } {
  const { pinnedAt, archivedAt, favoriteAt } = item.conversation;
  switch (action) {
    case "pin":
      return pinnedAt === null
        ? { change: { pinned: true }, done: t("Pinned to the top") }
        : { change: { pinned: false }, done: t("Unpinned") };
    case "archive":
      return archivedAt === null
        ? { change: { archived: true }, done: t("Archived") }
        : { change: { archived: false }, done: t("Back in your chats") };
    case "favorite":
      return favoriteAt === null
        ? { change: { favorite: true }, done: t("Added to Favorites") }
        : { change: { favorite: false }, done: t("Removed from Favorites") };
    case "unread":
      // Without a `done` text, so success stays silent. New messages and a mark set by hand count
      // alike: either one makes this a request to read.
      return { change: { unread: !isUnread(item) } };
  }
}
