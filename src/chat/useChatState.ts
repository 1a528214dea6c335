/*
 * Gathers the data, the timeline and the actions of one chat for its screen. The first look into
 * the database decides where the timeline starts and what is highlighted; from then on live
 * queries feed it. The parts of the screen act through `controls`, whose sends pass the send guard
 * and then let the list follow. A `messageId` from the route is used up once it has been handled.
 */
import { router } from "expo-router";
import { useEffect, useMemo, useRef, useState } from "react";
import { createStore } from "zustand";
import { useLiveFacts } from "../chats/useLiveFacts";
import { db } from "../db/connection";
import { useDbQuery } from "../db/liveQuery";
import { listPins } from "../db/messageQueries";
import { send } from "../sync/send";
import { triggerHaptic } from "../ui/haptics";
import { type ChatControls, type ChatPanels, NOTHING_OPEN } from "./chatControls";
import { keptEditIn, replyTargetIn, setReplyTargetIn } from "./composer/replyTarget";
import { Entrances } from "./messages/entrances";
import { firstLookAt } from "./messages/loadedPart";
import type { MessageListRef } from "./messages/MessageList";
import { useFadingHighlight } from "./messages/useFadingHighlight";
import { useTimeline } from "./messages/useTimeline";
import { createSendGuard } from "./security/sendGuard";

export type ChatState = ReturnType<typeof useChatState>;

/** Everything about one chat that stands behind its screen. */
export function useChatState(id: string, meId: string, messageId: string | undefined) {
  const list = useRef<MessageListRef>(null);
  // Taken once, when the screen mounts. A `messageId` that comes later is handled by the last
  // effect, not by a new first look.
  const [firstLook] = useState(() => firstLookAt(db, id, meId, messageId));
  const [panels] = useState(() => {
    // Highlights only a message that was asked for and found; a target without a `messageId` isn't
    // highlighted.
    const highlightedId = (messageId && firstLook.target?.messageId) || null;
    return createStore<ChatPanels>(() => ({ ...NOTHING_OPEN, highlightedId, editing: keptEditIn(db, id) }));
  });
  const facts = useLiveFacts(id, meId);
  const pins = useDbQuery((db) => listPins(db, id), [id], ["pins", "messages"]);
  const { conversation } = facts;
  const timeline = useTimeline({ id, meId, conversation, pins, firstLook, panels, list });
  const [entrances] = useState(() => new Entrances(timeline.rows, firstLook.lastSeq));
  useFadingHighlight(panels);

  // `controls` is kept across renders while `timeline` is new on each. Reading through this ref
  // lets the old functions reach the newest timeline.
  const latest = useRef(timeline);
  useEffect(() => {
    latest.current = timeline;
  });
  const controls = useMemo((): ChatControls => {
    const guard = createSendGuard(db, { id, meId, panels });
    const replyToId = () => replyTargetIn(db, id)?.id ?? null;
    // The reply target is cleared only if it is still the one just answered. When a send answering
    // "m1" was held and the person has since chosen "m2", "m2" stays.
    const afterOwnSend = (answeredId: string | null) => {
      latest.current.followOwnSend();
      if ([null, answeredId].includes(replyToId())) setReplyTargetIn(id, null);
      triggerHaptic("light");
    };
    return {
      id,
      meId,
      panels,
      jumpToMessage: (wantedId) => void latest.current.jumpToMessage(wantedId),
      showNewest: () => latest.current.showNewest(),
      replyToId,
      setReplyTarget: (message) => setReplyTargetIn(id, message),
      // `answeredId` is fixed at the call, before the guard may hold the send, so a later choice
      // can't change what it answers. One message or an array is accepted.
      send(messages, answeredId = replyToId()) {
        const outgoing = [messages].flat().map((message) => {
          return { ...message, conversationId: id, replyToId: answeredId };
        });
        guard.run(() => {
          send(outgoing, meId);
          afterOwnSend(answeredId);
        });
      },
      afterOwnSend,
    };
  }, [id, meId, panels]);

  // Later: a notification of this chat sends the open screen to its message, perhaps to the same one again.
  const isThere = useRef(messageId !== undefined && firstLook.target !== null);
  // A message found by the first look needs no jump, so the first run only resets the flag.
  // Clearing the route's parameter makes the same id count as a change when it comes again.
  useEffect(() => {
    if (!messageId) return;
    if (!isThere.current) controls.jumpToMessage(messageId);
    isThere.current = false;
    router.setParams({ messageId: undefined });
  }, [messageId, controls]);

  return { controls, facts, pins, timeline, entrances, list };
}
