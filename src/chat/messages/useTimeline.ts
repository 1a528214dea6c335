import { type RefObject, useEffect, useRef, useState } from "react";
import type { StoreApi } from "zustand";
import type { SteadyChat } from "../../chats/chatFacts";
import { changesAt } from "../../db/changeTimes";
import { db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import { getMessage, listMessages, messagePosition, type Pin } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { addDays, isoDay, localDate } from "../../foundation/rules/days";
import { getEngine } from "../../sync/engineInUse";
import { tell } from "../../ui/ask";
import type { ChatPanels } from "../openChat";
import type { MessageListRef } from "./MessageList";
import { messageRows } from "./messageRows";
import {
  CHAT_PAGE_SIZE,
  growNewer,
  growOlder,
  MIDDLE,
  type Opening,
  type Stretch,
  shownMessage,
  stretchReaching,
} from "./stretch";

interface TimelineProps {
  id: string;
  meId: string;
  conversation: SteadyChat | undefined;
  pins: readonly { pin: Pin }[];
  opening: Opening;
  panels: StoreApi<ChatPanels>;
  list: RefObject<MessageListRef | null>;
}

/** A list of its own: each begins at its target, or with the newest message. */
interface Visit {
  number: number;
  target: Opening["target"];
}

/** With fewer messages than this, the chat asks for older ones as soon as it opens. */
const SCANT_ROWS = 30;
/** Most pages of history fetched to find one message. */
const JUMP_HISTORY_PAGES = 5;

/** The loaded messages of a chat, with the ways to more of them and to a certain one. */
export function useTimeline({ id, meId, conversation, pins, opening, panels, list }: TimelineProps) {
  const [stretch, setStretch] = useState<Stretch>(opening);
  const [visit, setVisit] = useState<Visit>({ number: 0, target: opening.target });
  const [isLoading, setLoading] = useState(false);
  const oldestId = useRef<string | null>(null);

  const welcomeText = conversation?.kind === "group" ? conversation.welcome : null;
  const rows = useDbQuery(
    (db) => {
      changesAt(localDate(addDays(isoDay(), 1)).getTime()); // "Today" becomes "Yesterday"
      return messageRows(listMessages(db, id, { limit: keptLimit(db), upTo: stretch.upTo ?? undefined }), {
        pinnedIds: new Set(pins.map(({ pin }) => pin.messageId)),
        firstUnreadId: opening.firstUnreadId,
        welcome: welcomeText ? { text: welcomeText, group: conversation?.name ?? t("the group") } : null,
        meId,
      });
    },
    [id, stretch, pins, welcomeText, conversation?.name, meId],
    ["messages", "reactions"],
  );

  /**
   * The limit counts from the newest message, so each new one pushes the oldest out, and that moves all rows. At the
   * newest end it happens a page at a time; while someone reads further up, not at all.
   */
  function keptLimit(db: AppDatabase) {
    if (stretch.upTo || !oldestId.current) return stretch.limit;
    const kept = messagePosition(db, id, oldestId.current) ?? 0;
    const isReadingAbove = panels.getState().leftNewestAt !== null;
    const mayStay = isReadingAbove || kept <= stretch.limit + CHAT_PAGE_SIZE;
    return mayStay ? Math.max(stretch.limit, kept) : stretch.limit;
  }

  useEffect(() => {
    oldestId.current = rows[0]?.message.id ?? null;
  }, [rows]);

  const isHistoryComplete = conversation?.historyComplete ?? true;
  const isAtBeginning = rows.length < stretch.limit;

  /** Answers whether the service was reached. */
  const fetchOlder = async () => {
    setLoading(true);
    try {
      await getEngine().loadOlderHistory(id);
      return true;
    } catch {
      return false; // what is stored stays in view, and reaching the top again tries again
    } finally {
      setLoading(false);
    }
  };

  /** The list may call these two several times for the same rows. */
  const showOlder = async () => {
    if (isAtBeginning && (isHistoryComplete || isLoading || !(await fetchOlder()))) return;
    setStretch((current) => (current === stretch ? growOlder(current, rows) : current));
  };
  const showNewer = () => {
    if (stretch.upTo) setStretch(growNewer(db, id, stretch, rows));
  };

  // Once: a chat that just came to this phone has a few messages at most.
  const hasLookedForHistory = useRef(false);
  const isKnown = conversation !== undefined;
  useEffect(() => {
    if (!isKnown || hasLookedForHistory.current) return;
    hasLookedForHistory.current = true;
    if (!isHistoryComplete && isAtBeginning && rows.length < SCANT_ROWS) void fetchOlder();
  });

  const [soughtId, setSoughtId] = useState<string | null>(null);
  useEffect(() => {
    if (soughtId === null) return;
    const index = rows.findIndex(({ message }) => message.id === soughtId);
    if (index < 0) return; // the larger page is still to come
    setSoughtId(null);
    requestAnimationFrame(() => void list.current?.show(index, MIDDLE, true));
    panels.setState({ highlightedId: soughtId });
  }, [soughtId, rows, list, panels]);

  const jumpToMessage = async (messageId: string) => {
    for (let pages = 0; !getMessage(db, messageId) && pages < JUMP_HISTORY_PAGES; pages++) {
      if (getConversation(db, id)?.historyComplete !== false || !(await fetchOlder())) break;
    }
    const message = shownMessage(db, id, messageId);
    if (!message) {
      void tell(t("Message not available"), t("That message is not on this phone."));
      return;
    }
    if (rows.some((row) => row.message.id === messageId)) {
      setSoughtId(messageId);
      return;
    }
    const next = stretchReaching(db, message, stretch);
    setStretch(next);
    if (!stretch.upTo && !next.upTo) {
      setSoughtId(messageId);
      return;
    }
    // Too far to scroll there.
    setVisit(({ number }) => ({ number: number + 1, target: { messageId, place: MIDDLE } }));
    panels.setState({ highlightedId: messageId });
  };

  const showNewest = () => {
    if (!stretch.upTo) {
      void list.current?.showNewest(true);
      return;
    }
    setStretch({ limit: CHAT_PAGE_SIZE, upTo: null });
    setVisit(({ number }) => ({ number: number + 1, target: null }));
    panels.setState({ leftNewestAt: null });
  };

  return {
    rows,
    visit,
    isLoading,
    /** The chat's first message is among the rows. */
    hasFirst: isHistoryComplete && isAtBeginning,
    /** The newest one is. */
    hasNewest: stretch.upTo === null,
    ...{ showOlder, showNewer, showNewest, jumpToMessage },
  };
}
