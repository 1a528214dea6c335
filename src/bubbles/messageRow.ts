import type { MessageEntry } from "../db/messageQueries";

/** One message as the conversation shows it: with what its neighbours, pins and read marks make of it. */
export interface MessageRow extends MessageEntry {
  /** The day heading above it. */
  dayLabel: string | null;
  /** Belongs to the bubble above. */
  continuesGroup: boolean;
  /** The bubble below belongs to it. */
  continuedByNext: boolean;
  unreadDivider: boolean;
  pinned: boolean;
  /** On the notice that brought me into a group with a welcome text. */
  welcome?: { text: string; group: string };
}

/** How far an own message has come. */
export type Receipt = "pending" | "failed" | "sent" | "delivered" | "read";
