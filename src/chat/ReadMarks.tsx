import { useEffect } from "react";
import { organizeChat } from "../chats/organizeChat";
import { db } from "../db/connection";
import { getConversation } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { maybeEngine } from "../sync/engineInUse";
import { refreshScheduled } from "../sync/scheduled";
import { useOnScreen } from "../ui/useOnScreen";
import { useOpenChat } from "./openChat";

/** Messages count as read while the person has the chat before them. Draws nothing. */
export function ReadMarks() {
  const { id, meId } = useOpenChat();
  const isOnScreen = useOnScreen();
  const cursorSeq = useDbQuery((db) => getConversation(db, id)?.cursorSeq ?? 0, [id], ["conversations"]);
  useEffect(() => {
    if (isOnScreen && cursorSeq > 0) maybeEngine()?.markRead(id);
  }, [id, isOnScreen, cursorSeq]);

  useEffect(() => {
    if (!isOnScreen) return;
    // Neither matters enough to trouble anybody; the next look at the chat tries again.
    if (getConversation(db, id)?.markedUnread) organizeChat(id, { unread: false }, meId).catch(() => {});
    refreshScheduled().catch(() => {});
  }, [id, meId, isOnScreen]);

  return null;
}
