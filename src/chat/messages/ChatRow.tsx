import { createContext, use, useContext, useEffect, useState } from "react";
import { MessageBubble } from "../../bubbles/MessageBubble";
import type { MessageBubbleProps, MessageHandlers } from "../../bubbles/messageProps";
import type { MessageRow } from "../../bubbles/messageRow";
import { isNoteMessage } from "../../bubbles/notices";
import type { ConversationMember, User } from "../../db/peopleQueries";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { receiptOf } from "../actions/receipts";
import { usePanel } from "../chatControls";
import { EncryptedNote } from "./EncryptedNote";
import type { Entrances } from "./entrances";

/** What all rows of a chat are drawn with. A new object draws every row again. */
export interface RowSurroundings
  extends MessageHandlers,
    Pick<
      MessageBubbleProps,
      "meId" | "isGroup" | "backdrop" | "doubleTapEmoji" | "joinedAt" | "onDoubleTap" | "onSwipeReply"
    > {
  usersById: ReadonlyMap<string, User>;
  entrances: Entrances;
  /** The chat's first message, when the chat was sealed from there on. */
  sealedFromId: string | null;
}

export const RowSurroundingsContext = createContext<RowSurroundings | null>(null);

/** The members beside me, with how far each has read. */
export const ReadersContext = createContext<readonly ConversationMember[]>([]);

/** A row takes what concerns it alone from the screen's state, so that a selection or a jump draws no other row. */
export function ChatRow({ row }: { row: MessageRow }) {
  const surroundings = useContext(RowSurroundingsContext);
  if (!surroundings) throw new Error("Only in the message list");
  // List rows are views used again and again, and only a fresh one can make an entrance.
  const key = surroundings.entrances.isNew(row.message) ? row.message.id : "stored";
  return (
    <>
      {row.message.id === surroundings.sealedFromId && <EncryptedNote {...ROW_FOCUS} />}
      <DrawnRow key={key} row={row} surroundings={surroundings} />
    </>
  );
}

function DrawnRow({ row, surroundings }: { row: MessageRow; surroundings: RowSurroundings }) {
  const { entrances, sealedFromId: _, onDoubleTap, ...given } = surroundings;
  const { message } = row;
  const [animateIn] = useState(() => entrances.isDue(message));
  useEffect(() => entrances.made(message), [entrances, message]);

  const highlighted = usePanel((panels) => panels.highlightedId === message.id);
  const selecting = usePanel((panels) => panels.selection !== null);
  const selected = usePanel((panels) => panels.selection?.has(message.id) ?? false);
  const isMine = message.senderId === given.meId;
  // Nobody sees it on the others' messages, which would be drawn again whenever somebody reads on.
  const receipt = isMine ? receiptOf(message, use(ReadersContext)) : "sent";
  const takesReactions = message.status === "sent" && message.deletedAt === null && !isNoteMessage(message);
  return (
    <MessageBubble
      {...given}
      row={row}
      isMine={isMine}
      sender={given.usersById.get(message.senderId)}
      receipt={receipt}
      onDoubleTap={takesReactions ? onDoubleTap : undefined}
      animateIn={animateIn}
      highlighted={highlighted}
      selecting={selecting}
      selected={selected}
    />
  );
}
