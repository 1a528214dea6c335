import { useEffect, useSyncExternalStore } from "react";
import { organizeChat } from "../../chats/organizeChat";
import { db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import { newestSeq } from "../../db/messageQueries";
import { setActiveConversation } from "../../notifications/activeConversation";
import { appState } from "../../platform/appState";
import { maybeEngine } from "../../sync/engineInUse";
import { refreshScheduled } from "../../sync/outgoing/scheduled";
import { useAreScreensHidden } from "../../ui/layers";
import { useOnScreen } from "../../ui/useOnScreen";
import { GLANCE_MS, useChatControls } from "../chatControls";

/** Messages count as read while the person has the chat before them. Draws nothing. */
export function ReadMarks() {
  const { id, meId } = useChatControls();
  const isLookedAt = useIsLookedAt();
  const seq = useDbQuery((db) => arrivedSeq(db, id), [id], ["messages", "conversations"]);
  useEffect(() => {
    if (!isLookedAt || seq === 0) return;
    const timer = setTimeout(() => maybeEngine()?.markRead(id), GLANCE_MS);
    return () => clearTimeout(timer);
  }, [id, isLookedAt, seq]);

  useEffect(() => (isLookedAt ? setActiveConversation(id) : undefined), [id, isLookedAt]);

  useEffect(() => {
    if (!isLookedAt) return;
    const timer = setTimeout(() => {
      // Neither matters enough to trouble anybody; the next look at the chat tries again.
      if (getConversation(db, id)?.markedUnread) organizeChat(id, { unread: false }, meId).catch(() => {});
      refreshScheduled().catch(() => {});
    }, GLANCE_MS);
    return () => clearTimeout(timer);
  }, [id, meId, isLookedAt]);

  return null;
}

/** Not behind a lock, nor in a window that stays in sight while its owner uses another, or nothing at all. */
function useIsLookedAt(): boolean {
  const isOnScreen = useOnScreen();
  const isInUse = useSyncExternalStore(appState.onLooking, appState.isLooking);
  return !useAreScreensHidden() && isOnScreen && isInUse;
}

/**
 * How far messages have come without a gap. The chat's last one can be here before those in between, and what the
 * history brings lies behind the mark of its events.
 */
function arrivedSeq(db: AppDatabase, conversationId: string): number {
  return Math.min(newestSeq(db, conversationId), getConversation(db, conversationId)?.cursorSeq ?? 0);
}
