/*
 * Holds the stored form of a message, its translation for phones and the usual way to fetch one
 * before acting on it. messageFor leads from an id to the message together with the asker's
 * membership, so its callers can check rights without another lookup. messageView turns columns
 * into the view's fields, parses the stored JSON and writes times as ISO text.
 */
import type { MessageKind } from "../../src/model/enumerations";
import type { MessageView } from "../../src/model/views";
import { type Membership, memberIn } from "../chats/membership";
import { Sight } from "../chats/sight";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { isoTime } from "../times";

export type MessageRow = {
  id: string;
  conversation_id: string;
  seq: number;
  sender_id: string;
  kind: MessageKind;
  /**
   * JSON text, which becomes "{}" when the message is wiped.
   */
  content: string;
  mentions: string | null;
  reply_to_id: string | null;
  client_ts: string | null;
  created_at: number;
  edited_at: number | null;
  /**
   * The number of the last edit's event in the chat. seq stays that of the sending.
   */
  edited_seq: number | null;
  /**
   * Set when the message is deleted or expires. The row itself remains.
   */
  deleted_at: number | null;
  expires_at: number | null;
};

/**
 * Mentions are left out altogether when there are none, while the other empty fields stay in the
 * view.
 */
export function messageView(row: MessageRow): MessageView {
  return {
    id: row.id,
    conversationId: row.conversation_id,
    senderId: row.sender_id,
    seq: row.seq,
    kind: row.kind,
    content: JSON.parse(row.content),
    ...(row.mentions && { mentions: JSON.parse(row.mentions) }),
    replyToId: row.reply_to_id,
    clientTs: row.client_ts,
    createdAt: isoTime(row.created_at),
    editedAt: isoTime(row.edited_at),
    deletedAt: isoTime(row.deleted_at),
    expiresAt: isoTime(row.expires_at),
  };
}

/** A message that is still there, for somebody who may see it and is in its chat. */
export function messageFor(
  store: Store,
  messageId: string,
  userId: string,
): Membership & { message: MessageRow } {
  const message = store.first<MessageRow>("select * from messages where id = ?", messageId);
  // A deleted message gives the same answer as one that never was, so callers need no check of
  // their own.
  if (!message || message.deleted_at !== null) throw messageGone();
  const membership = memberIn(store, message.conversation_id, userId);
  // Being in the chat is not enough: a message outside the person's sight also counts as gone.
  if (!new Sight(store, message.conversation_id, userId).sees(message.seq)) throw messageGone();
  return { ...membership, message };
}

function messageGone() {
  return new Failure("not_found", MESSAGES.messageGone);
}
