/*
 * Gathers the data, the timeline and the actions of one chat for its screen. The opening is worked
 * out once and sets the start of the timeline and the highlight, while the reply target is
 * restored from the draft. `openChat` stays the same object for a given chat and reaches the
 * current timeline through a ref. After an own send it only sets a flag; the list scrolls when the
 * rows change.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { createStore, type StoreApi } from "zustand";
import { useLiveFacts } from "../chats/useLiveFacts";
import { db } from "../db/connection";
import { useDbQuery } from "../db/liveQuery";
import { getMessage, listPins } from "../db/messageQueries";
import { useDraftStore } from "../sync/drafts";
import { triggerHaptic } from "../ui/haptics";
import { Entrances } from "./messages/entrances";
import type { MessageListRef } from "./messages/MessageList";
import { openingOf } from "./messages/stretch";
import { useFadingHighlight } from "./messages/useFadingHighlight";
import { useTimeline } from "./messages/useTimeline";
import { type ChatPanels, NOTHING_OPEN, type OpenChat } from "./openChat";

export type OpenedChat = ReturnType<typeof useOpenedChat>;

/** Everything about one chat that stands behind its screen. */
export function useOpenedChat(id: string, meId: string, messageId: string | undefined) {
  const list = useRef<MessageListRef>(null);
  const [opening] = useState(() => openingOf(db, id, meId, messageId));
  // The opening's target is highlighted only when a `messageId` was asked for.
  const [panels] = useState(() => createPanels(id, messageId ? (opening.target?.messageId ?? null) : null));
  const facts = useLiveFacts(id, meId);
  const pins = useDbQuery((db) => listPins(db, id), [id], ["pins", "messages"]);
  const { conversation } = facts;
  const timeline = useTimeline({ id, meId, conversation, pins, opening, panels, list });
  const { rows } = timeline;
  const [entrances] = useState(() => new Entrances(rows, opening.lastSeq));
  useFadingHighlight(panels);

  // Renewed after every render, so that the functions in `openChat` see the current rows although
  // they were made earlier.
  const latest = useRef(timeline);
  useEffect(() => {
    latest.current = timeline;
  });
  const followsOwnMessage = useRef(false);
  const openChat = useMemo((): OpenChat => {
    // The choice goes to two places: the panels show it now, and the draft brings it back when the
    // chat is opened again. The draft is written whole, so its text and mentions are carried over;
    // without a draft the text is empty and `mentions` is left out.
    const setReplyTarget: OpenChat["setReplyTarget"] = (message) => {
      panels.setState({ replyTarget: message });
      const { byConversation, set } = useDraftStore.getState();
      const { text = "", mentions } = byConversation[id] ?? {};
      set(id, { text, replyToId: message?.id ?? null, ...(mentions && { mentions }) });
    };
    return {
      id,
      meId,
      panels,
      rows: () => latest.current.rows,
      jumpToMessage: (wantedId) => void latest.current.jumpToMessage(wantedId),
      showNewest: () => latest.current.showNewest(),
      setReplyTarget,
      // Doesn't scroll yet, because the new message may not be among the rows. The flag leaves
      // that to the effect on `rows`.
      afterOwnSend() {
        followsOwnMessage.current = true;
        setReplyTarget(null);
        triggerHaptic("light");
      },
    };
  }, [id, meId, panels]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the new message comes with the rows
  useEffect(() => {
    // Changes of the rows that follow no own send, such as an incoming message, leave the list
    // where it is.
    if (!followsOwnMessage.current) return;
    followsOwnMessage.current = false;
    // The flag is already down, so one send scrolls once. The jump waits for the next frame
    // instead of running inside the effect.
    requestAnimationFrame(openChat.showNewest);
  }, [rows]);

  // Later: a notification of this chat sends the open screen to its message.
  const jumpedTo = useRef(opening.target ? messageId : undefined);
  // An id that the opening found counts as jumped to already. If it found no target, the ref
  // starts undefined and the first run jumps. The same id twice in a row jumps once.
  useEffect(() => {
    if (!messageId || messageId === jumpedTo.current) return;
    jumpedTo.current = messageId;
    openChat.jumpToMessage(messageId);
  }, [messageId, openChat]);

  return { openChat, facts, pins, timeline, entrances, list };
}

/**
 * The reply target is null when there is no draft, when the draft answers nothing, or when its
 * message isn't found.
 */
function createPanels(id: string, highlightedId: string | null): StoreApi<ChatPanels> {
  const replyToId = useDraftStore.getState().byConversation[id]?.replyToId;
  const replyTarget = (replyToId && getMessage(db, replyToId)) || null;
  return createStore<ChatPanels>(() => ({ ...NOTHING_OPEN, replyTarget, highlightedId }));
}
