/*
 * Joins a chat's state to its list: rows come from the timeline, and what they are drawn with goes
 * down through contexts. The list reports its distance from the end, which loads newer rows and
 * sets leftNewestAt, the mark that JumpToNewest counts from. Contexts keep the row function the
 * same, so a change reaches the rows without a new list item renderer.
 */
import { type ReactNode, useCallback, useMemo } from "react";
import { BubbleStyleContext, useChatBubbleStyle } from "../../bubbles/bubbleStyle";
import type { MessageRow } from "../../bubbles/messageRow";
import type { ChatFacts } from "../../chats/chatFacts";
import { useChatWallpaper } from "../../chats/wallpapers";
import { db } from "../../db/connection";
import { useDbQuery } from "../../db/liveQuery";
import { listMessages } from "../../db/messageQueries";
import { listMembers } from "../../db/peopleQueries";
import { usePrefsStore } from "../../foundation/prefs";
import { useChatControls } from "../chatControls";
import type { ChatState } from "../useChatState";
import { ChatRow, ReadersContext, type RowSurroundings, RowSurroundingsContext } from "./ChatRow";
import { MessageList } from "./MessageList";
import { messageTime } from "./messageRows";
import { TypingBubble } from "./TypingBubble";
import { useRowHandlers } from "./useRowHandlers";

/** How far from the newest message the way back to it is offered. */
const JUMP_BUTTON_AFTER_PX = 240;
/** Newer rows are loaded this long before the loaded ones end. */
const MORE_WITHIN = 1000;

/** The chat's list of messages, with all that its rows are drawn with. */
export function ChatMessages({ chat }: { chat: ChatState }) {
  const { controls, timeline, list } = chat;
  const { rows, start, hasNewest, showNewer } = timeline;
  const { id, panels } = controls;
  const { target } = start;
  // Stays -1 when the target is not among the loaded rows; the list then opens at its newest end.
  const targetIndex = target ? rows.findIndex(({ message }) => message.id === target.messageId) : -1;
  const drawRow = useCallback(({ item }: { item: MessageRow }) => <ChatRow row={item} />, []);

  // Runs for each distance the list reports, so it has to be cheap when nothing changes.
  const follow = (distance: number) => {
    if (distance < MORE_WITHIN) showNewer();
    // Without the newest rows, the end of the list is not the end of the chat: the reader is away
    // even at distance 0.
    const isAway = distance > JUMP_BUTTON_AFTER_PX || !hasNewest;
    // Only a change of side goes on. From 100 to 300 points the mark is set; from 300 to 900 it
    // stays as it was, or the count of new messages would start over.
    if (isAway === (panels.getState().leftNewestAt !== null)) return;
    // The last loaded row is the newest message only if the rows reach that far; otherwise the
    // database is asked.
    const newest = hasNewest ? rows.at(-1) : listMessages(db, id, { limit: 1 })[0];
    panels.setState({ leftNewestAt: (isAway && newest?.message.id) || null });
  };

  return (
    <BubbleStyleContext value={useChatBubbleStyle(id)}>
      <RowSurroundingsContext value={useRowSurroundings(chat)}>
        <Readers>
          <MessageList
            key={start.number}
            ref={list}
            rows={rows}
            drawRow={drawRow}
            footer={<TypingBubble />}
            openAt={target && targetIndex >= 0 ? { index: targetIndex, place: target.place } : undefined}
            hasNewest={hasNewest}
            onOlder={() => void timeline.loadMore()}
            onEndKey={controls.showNewest}
            onDistance={follow}
          />
        </Readers>
      </RowSurroundingsContext>
    </BubbleStyleContext>
  );
}

/**
 * A component of its own, so that a change in the members renders this one and the users of the
 * context. The children are the same element as before and are passed over.
 */
function Readers({ children }: { children: ReactNode }) {
  const { id, meId } = useChatControls();
  const others = useDbQuery(
    (db) => listMembers(db, id).filter(({ userId, leftAt }) => userId !== meId && leftAt === null),
    [id, meId],
    ["conversation_members"],
  );
  return <ReadersContext value={others}>{children}</ReadersContext>;
}

function useRowSurroundings({ controls, facts, timeline, entrances }: ChatState): RowSurroundings {
  const handlers = useRowHandlers(controls);
  const doubleTapEmoji = usePrefsStore(({ quickReactions }) => quickReactions[0]);
  const backdrop = useChatWallpaper(controls.id)?.tone;
  const { meId } = controls;
  const { members, usersById, isGroup, isReadOnly } = facts;
  const { rows, hasFirst } = timeline;
  // The first loaded row is the chat's first only once hasFirst is set. An id, unlike a row
  // object, also keeps the memo below intact when rows are loaded anew.
  const sealedFromId = hasFirst && isSealedFrom(rows, facts) ? rows[0].message.id : null;
  return useMemo(() => {
    // These two are taken out of the handlers and put back only where the chat can be written in.
    const { onSwipeReply, onDoubleTap, ...always } = handlers;
    return {
      ...always,
      ...(!isReadOnly && { onSwipeReply, onDoubleTap }),
      ...{ meId, usersById, isGroup, entrances, doubleTapEmoji, sealedFromId, backdrop },
      joinedAt: members.find(({ userId }) => userId === meId)?.joinedAt,
    };
  }, [
    handlers,
    isReadOnly,
    meId,
    usersById,
    isGroup,
    entrances,
    doubleTapEmoji,
    sealedFromId,
    backdrop,
    members,
  ]);
}

/** Whether nothing was written before the chat was sealed. */
function isSealedFrom(rows: readonly MessageRow[], { conversation }: ChatFacts): boolean {
  const sealedSince = conversation?.e2eeSince;
  if (!sealedSince) return false;
  // System rows do not count as written. With one at 10:00, the seal at 10:05 and a first text at
  // 10:06, the chat is sealed from its start; a text at 10:04 would make it false.
  const first = rows.find(({ message }) => message.kind !== "system");
  return !first || messageTime(first.message) >= sealedSince;
}
