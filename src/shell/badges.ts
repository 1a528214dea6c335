/*
 * Counts what the tabs have to announce, from live queries that run again when the tables they
 * name change, and shortens a count for its badge.
 */
import { useEffect } from "react";
import { useAuthStore } from "../auth/authStore";
import { db } from "../db/connection";
import { totalUnread } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { callsSeenAt, markCallsSeen, missedCallBadge } from "../db/missedCalls";

export interface TabBadges {
  unread: number;
  missedCalls: number;
}

export function useTabBadges(): TabBadges {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const unread = useDbQuery(
    (db) => totalUnread(db, meId),
    [meId],
    ["conversations", "messages", "conversation_members"],
  );
  const missedCalls = useDbQuery((db) => missedCallBadge(db, meId), [meId], ["messages", "kv"]);

  // The calls that come with the first sync are history, not missed.
  useEffect(() => {
    // Only while no time is stored yet: marking at each start would clear calls missed in between.
    if (meId && callsSeenAt(db) === null) markCallsSeen(db);
  }, [meId]);

  return { unread, missedCalls };
}

export function badgeText(count: number): string {
  // 99 stays "99", and 100 is the first to become "99+".
  return count > 99 ? "99+" : String(count);
}
