import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import {
  firstUnreadMessageId,
  getMessage,
  type Message,
  type MessagePlace,
  messagePosition,
  placeAfter,
} from "../../db/messageQueries";

/** The part of a chat that is loaded. Every change reads it anew, so it stays small however long the chat is. */
export interface Stretch {
  limit: number;
  /** Its newest message; null for one that ends with the chat and takes in what comes. */
  upTo: MessagePlace | null;
}

/** How a chat looks when it opens. Found out once, before anything is marked as read. */
export interface Opening extends Stretch {
  /** The divider stands above it for as long as the screen lives. */
  firstUnreadId: string | null;
  /** What is in view first; without it, the newest messages. */
  target: { messageId: string; place: number } | null;
  /** The chat's newest, which can be ahead of the messages here. */
  lastSeq: number;
}

export const CHAT_PAGE_SIZE = 50;
/** A stretch that grows beyond it lets go at its other end. */
export const MOST_ROWS = 400;
/** Rows beyond a message that is jumped to, so that it doesn't stand at the edge of what is loaded. */
const MARGIN = 25;
/** Nearer to the newest end, the first unread message is in view anyhow. */
const UNREAD_SCROLL_MIN = 8;

export const MIDDLE = 0.5;
const NEAR_TOP = 0.1;

const NEWEST: Stretch = { limit: CHAT_PAGE_SIZE, upTo: null };

export function openingOf(
  db: AppDatabase,
  conversationId: string,
  meId: string,
  messageId: string | undefined,
): Opening {
  const chat = getConversation(db, conversationId);
  const firstUnreadId = chat ? firstUnreadMessageId(db, conversationId, chat.myReadSeq, meId) : null;
  const known = { firstUnreadId, lastSeq: chat?.lastSeq ?? 0 };
  const wanted = shownMessage(db, conversationId, messageId ?? firstUnreadId);
  if (!wanted || (!messageId && !placeAfter(db, conversationId, wanted, UNREAD_SCROLL_MIN - 1))) {
    return { ...NEWEST, ...known, target: null };
  }
  return {
    ...stretchReaching(db, wanted, NEWEST),
    ...known,
    target: { messageId: wanted.id, place: messageId ? MIDDLE : NEAR_TOP },
  };
}

/** Null when the chat doesn't show it. */
export function shownMessage(db: AppDatabase, conversationId: string, messageId: string | null) {
  const message = messageId ? getMessage(db, messageId) : undefined;
  return message?.conversationId === conversationId && !message.hiddenLocally ? message : null;
}

/** Grows up to a message that is not too far away, and otherwise moves to it. */
export function stretchReaching(db: AppDatabase, message: Message, { limit }: Stretch): Stretch {
  const { conversationId } = message;
  if (placeAfter(db, conversationId, message, MOST_ROWS - MARGIN)) {
    return { limit: 2 * CHAT_PAGE_SIZE, upTo: placeAfter(db, conversationId, message, CHAT_PAGE_SIZE) };
  }
  const position = messagePosition(db, conversationId, message.id) ?? 0;
  if (position <= limit) return { limit, upTo: null };
  return { limit: Math.ceil((position + MARGIN) / CHAT_PAGE_SIZE) * CHAT_PAGE_SIZE, upTo: null };
}

/** `rows` are those of the stretch, oldest first. */
export function growOlder(stretch: Stretch, rows: readonly { message: Message }[]): Stretch {
  const limit = Math.max(stretch.limit, rows.length + CHAT_PAGE_SIZE);
  if (limit <= MOST_ROWS) return { ...stretch, limit };
  const newest = rows.at(MOST_ROWS - limit - 1);
  return newest ? { limit: MOST_ROWS, upTo: placeOf(newest.message) } : stretch;
}

export function growNewer(
  db: AppDatabase,
  conversationId: string,
  { limit, upTo }: Stretch,
  rows: readonly unknown[],
): Stretch {
  if (!upTo) return { limit, upTo };
  return {
    limit: Math.min(MOST_ROWS, rows.length + CHAT_PAGE_SIZE),
    upTo: placeAfter(db, conversationId, upTo, CHAT_PAGE_SIZE),
  };
}

function placeOf({ seq, clientTs }: Message): MessagePlace {
  return { seq, clientTs };
}
