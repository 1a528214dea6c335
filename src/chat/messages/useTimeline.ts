import { type RefObject, useEffect, useRef, useState } from "react";
import type { StoreApi } from "zustand";
import type { SteadyChat } from "../../chats/chatFacts";
import { changesAt } from "../../db/changeTimes";
import { db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { getMessage, listMessages, type Message, type Pin } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { addDays, isoDay, localDate } from "../../foundation/rules/days";
import { getEngine } from "../../sync/engineInUse";
import { tell } from "../../ui/ask";
import { useInFront } from "../../ui/useInFront";
import type { ChatPanels } from "../chatControls";
import {
  CHAT_PAGE_SIZE,
  type FirstLook,
  growNewer,
  growOlder,
  type LoadedPart,
  limitWith,
  MIDDLE,
  partReaching,
  shownMessage,
} from "./loadedPart";
import type { MessageListRef } from "./MessageList";
import { messageRows } from "./messageRows";

interface TimelineProps {
  id: string;
  meId: string;
  conversation: SteadyChat | undefined;
  pins: readonly { pin: Pin }[];
  firstLook: FirstLook;
  panels: StoreApi<ChatPanels>;
  list: RefObject<MessageListRef | null>;
}

/** Each number is a list of its own, which begins at its target, or with the newest message. */
interface ListStart {
  number: number;
  target: FirstLook["target"];
}

/** With fewer messages than this, the chat asks for older ones as soon as it opens. */
const SCANT_ROWS = 30;
/** Most pages of history fetched to find one message. */
const JUMP_HISTORY_PAGES = 5;

/** The loaded messages of a chat, with the ways to more of them and to a certain one. */
export function useTimeline({ id, meId, conversation, pins, firstLook, panels, list }: TimelineProps) {
  const [part, setPart] = useState<LoadedPart>(firstLook);
  const [start, setStart] = useState<ListStart>({ number: 0, target: firstLook.target });
  const [isLoading, setLoading] = useState(false);
  const oldest = useRef<Message | null>(null);

  const welcomeText = conversation?.kind === "group" ? conversation.welcome : null;
  const rows = useDbQuery(
    (db) => {
      changesAt(localDate(addDays(isoDay(), 1)).getTime()); // "Today" becomes "Yesterday"
      const isReadingAbove = panels.getState().leftNewestAt !== null;
      const limit = limitWith(db, id, part, oldest.current, isReadingAbove);
      return messageRows(listMessages(db, id, { limit, upTo: part.upTo ?? undefined }), {
        pinnedIds: new Set(pins.map(({ pin }) => pin.messageId)),
        firstUnreadId: firstLook.firstUnreadId,
        welcome: welcomeText ? { text: welcomeText, group: conversation?.name ?? t("the group") } : null,
        meId,
      });
    },
    [id, part, pins, welcomeText, conversation?.name, meId],
    ["messages", "reactions"],
  );

  useEffect(() => {
    oldest.current = rows[0]?.message ?? null;
  }, [rows]);

  const isHistoryComplete = conversation?.historyComplete ?? true;
  const isAtBeginning = rows.length < part.limit;

  /** Answers whether the service was reached. */
  const fetchOlder = async () => {
    setLoading(true);
    try {
      // After the chat has started afresh, the first pages of its history are here already.
      await getEngine().reloadHistory(id, (rows[0]?.message.place ?? Number.POSITIVE_INFINITY) - 1);
      return true;
    } catch {
      return false; // what is stored stays in view, and reaching the top again tries again
    } finally {
      setLoading(false);
    }
  };

  /** The list may call these two several times for the same rows. */
  const loadMore = async () => {
    if (isAtBeginning && isHistoryComplete) return;
    // Growing alone would leave the same rows, and for those the list doesn't ask again.
    const here = { limit: rows.length + 1, upTo: part.upTo ?? undefined };
    const needsHistory = !isHistoryComplete && listMessages(db, id, here).length <= rows.length;
    if (needsHistory && (isLoading || !(await fetchOlder()))) return;
    setPart((current) => (current === part ? growOlder(current, rows) : current));
  };
  const showNewer = () => {
    if (part.upTo) setPart(growNewer(db, id, part, rows));
  };

  // Once: a chat that just came to this phone has a few messages at most.
  const hasLookedForHistory = useRef(false);
  const isKnown = conversation !== undefined;
  useEffect(() => {
    if (!isKnown || hasLookedForHistory.current) return;
    hasLookedForHistory.current = true;
    if (!isHistoryComplete && isAtBeginning && rows.length < SCANT_ROWS) void fetchOlder();
  });

  const isInFront = useInFront();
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
      // Looking for it may have taken long, and the person may be elsewhere by now.
      if (isInFront()) void tell(t("Message not available"), t("That message is not on this phone."));
      return;
    }
    if (rows.some((row) => row.message.id === messageId)) {
      setSoughtId(messageId);
      return;
    }
    const next = partReaching(db, message, part);
    setPart(next);
    if (!part.upTo && !next.upTo) {
      setSoughtId(messageId);
      return;
    }
    // Too far to scroll there.
    setStart(({ number }) => ({ number: number + 1, target: { messageId, place: MIDDLE } }));
    panels.setState({ highlightedId: messageId });
  };

  const showNewest = () => {
    if (!part.upTo) {
      void list.current?.showNewest(true);
      return;
    }
    setPart({ limit: CHAT_PAGE_SIZE, upTo: null });
    setStart(({ number }) => ({ number: number + 1, target: null }));
    panels.setState({ leftNewestAt: null });
  };

  /** What the person sent, until it is among the rows. It may be there already: an editor covered the chat meanwhile. */
  const sentId = useRef<string | null>(null);
  const showSent = () => {
    if (!sentId.current || !rows.some(({ message }) => message.id === sentId.current)) return;
    sentId.current = null;
    requestAnimationFrame(() => void list.current?.showNewest(true));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only new rows can bring it
  useEffect(showSent, [rows]);

  const followOwnSend = () => {
    if (part.upTo) {
      showNewest();
      return;
    }
    sentId.current = listMessages(db, id, { limit: 1 })[0]?.message.id ?? null;
    showSent();
  };

  return {
    rows,
    start,
    isLoading,
    /** The chat's first message is among the rows. */
    hasFirst: isHistoryComplete && isAtBeginning,
    /** The newest one is. */
    hasNewest: part.upTo === null,
    ...{ loadMore, showNewer, showNewest, followOwnSend, jumpToMessage },
  };
}
