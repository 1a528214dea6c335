import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import {
  countFromPlace,
  firstUnreadMessageId,
  getMessage,
  type Message,
  type MessagePlace,
  messagePosition,
  placeAfter,
} from "../../db/messageQueries";

/** The part of a chat that is loaded. Every change reads it anew, so it stays small however long the chat is. */
export interface LoadedPart {
  limit: number;
  /** Its newest message; null for one that ends with the chat and takes in what comes. */
  upTo: MessagePlace | null;
}

/** How a chat looks when it opens. Found out once, before anything is marked as read. */
export interface FirstLook extends LoadedPart {
  /** The divider stands above it for as long as the screen lives. */
  firstUnreadId: string | null;
  /** What is in view first; without it, the newest messages. */
  target: { messageId: string; place: number } | null;
  /** The chat's newest, which can be ahead of the messages here. */
  lastSeq: number;
}

export const CHAT_PAGE_SIZE = 50;
/** A part that grows beyond it lets go at its other end. */
export const MOST_ROWS = 400;
/** Rows beyond a message that is jumped to, so that it doesn't stand at the edge of what is loaded. */
const MARGIN = 25;
/** Nearer to the newest end, the first unread message is in view anyhow. */
const UNREAD_SCROLL_MIN = 8;

export const MIDDLE = 0.5;
const NEAR_TOP = 0.1;

const NEWEST: LoadedPart = { limit: CHAT_PAGE_SIZE, upTo: null };

export function firstLookAt(
  db: AppDatabase,
  conversationId: string,
  meId: string,
  messageId: string | undefined,
): FirstLook {
  const chat = getConversation(db, conversationId);
  const firstUnreadId = chat ? firstUnreadMessageId(db, conversationId, chat.myReadSeq, meId) : null;
  const known = { firstUnreadId, lastSeq: chat?.lastSeq ?? 0 };
  const wanted = shownMessage(db, conversationId, messageId ?? firstUnreadId);
  if (!wanted || (!messageId && !placeAfter(db, conversationId, wanted, UNREAD_SCROLL_MIN - 1))) {
    return { ...NEWEST, ...known, target: null };
  }
  return {
    ...partReaching(db, wanted, NEWEST),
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
export function partReaching(db: AppDatabase, message: Message, { limit }: LoadedPart): LoadedPart {
  const { conversationId } = message;
  if (placeAfter(db, conversationId, message, MOST_ROWS - MARGIN)) {
    return { limit: 2 * CHAT_PAGE_SIZE, upTo: placeAfter(db, conversationId, message, CHAT_PAGE_SIZE) };
  }
  const position = messagePosition(db, conversationId, message.id) ?? 0;
  if (position <= limit) return { limit, upTo: null };
  return { limit: Math.ceil((position + MARGIN) / CHAT_PAGE_SIZE) * CHAT_PAGE_SIZE, upTo: null };
}

/**
 * The limit counts from the newest message, so each new one pushes the oldest out, and that moves all rows. At the
 * newest end it happens a page at a time; while someone reads further up, not at all.
 */
export function limitWith(
  db: AppDatabase,
  conversationId: string,
  { limit, upTo }: LoadedPart,
  oldest: MessagePlace | null,
  isReadingAbove: boolean,
): number {
  if (upTo || !oldest) return limit;
  const kept = countFromPlace(db, conversationId, oldest);
  return isReadingAbove || kept <= limit + CHAT_PAGE_SIZE ? Math.max(limit, kept) : limit;
}

/** `rows` are those of the part, oldest first. */
export function growOlder(part: LoadedPart, rows: readonly { message: Message }[]): LoadedPart {
  const limit = Math.max(part.limit, rows.length + CHAT_PAGE_SIZE);
  if (limit <= MOST_ROWS) return { ...part, limit };
  const newest = rows.at(MOST_ROWS - limit - 1);
  return newest ? { limit: MOST_ROWS, upTo: newest.message } : part;
}

export function growNewer(
  db: AppDatabase,
  conversationId: string,
  { limit, upTo }: LoadedPart,
  rows: readonly unknown[],
): LoadedPart {
  if (!upTo) return { limit, upTo };
  return {
    limit: Math.min(MOST_ROWS, rows.length + CHAT_PAGE_SIZE),
    upTo: placeAfter(db, conversationId, upTo, CHAT_PAGE_SIZE),
  };
}
