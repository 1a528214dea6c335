import type { Receipt } from "../../bubbles/messageRow";
import type { Message } from "../../db/messageQueries";
import type { ConversationMember } from "../../db/peopleQueries";
import { messageTime } from "../messages/messageRows";

/** How far a message has come with all who were there when it was sent. `others` are the members beside me. */
export function receiptOf(message: Message, others: readonly ConversationMember[]): Receipt {
  const { status, seq, deletedAt } = message;
  if (seq === null && deletedAt !== null) return "sent"; // taken back before it left: nothing to wait for or try again
  if (status === "failed") return "failed";
  if (status === "pending" || seq === null) return "pending";
  const receivers = others.filter(({ joinedAt }) => joinedAt <= messageTime(message));
  if (receivers.length === 0) return "sent";
  if (receivers.every(({ readSeq }) => (readSeq ?? 0) >= seq)) return "read";
  return receivers.every(({ deliveredSeq }) => deliveredSeq >= seq) ? "delivered" : "sent";
}
