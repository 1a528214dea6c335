import { useEffect } from "react";
import { organizeChat } from "../../chats/organizeChat";
import { db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { newestSeq } from "../../db/messageQueries";
import { maybeEngine } from "../../sync/engineInUse";
import { refreshScheduled } from "../../sync/scheduled";
import { useOnScreen } from "../../ui/useOnScreen";
import { GLANCE_MS, useOpenChat } from "../openChat";

/** Messages count as read while the person has the chat before them. Draws nothing. */
export function ReadMarks() {
  const { id, meId } = useOpenChat();
  const isOnScreen = useOnScreen();
  // Not how far the chat's events have come: messages can arrive with the history too, behind that mark.
  const seq = useDbQuery((db) => newestSeq(db, id), [id], ["messages"]);
  useEffect(() => {
    if (!isOnScreen || seq === 0) return;
    const timer = setTimeout(() => maybeEngine()?.markRead(id), GLANCE_MS);
    return () => clearTimeout(timer);
  }, [id, isOnScreen, seq]);

  useEffect(() => {
    if (!isOnScreen) return;
    const timer = setTimeout(() => {
      // Neither matters enough to trouble anybody; the next look at the chat tries again.
      if (getConversation(db, id)?.markedUnread) organizeChat(id, { unread: false }, meId).catch(() => {});
      refreshScheduled().catch(() => {});
    }, GLANCE_MS);
    return () => clearTimeout(timer);
  }, [id, meId, isOnScreen]);

  return null;
}
