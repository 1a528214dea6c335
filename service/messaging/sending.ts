/*
 * Takes new messages from the endpoint, the frame and the scheduled sending, and stores them. All
 * three go through sendMessage, which first looks for a repeat, then checks membership,
 * attachments, rights and content, and only then lets addMessage write. addMessage draws the
 * chat's next seq, stores the row, updates the conversation and adds the event; the push comes
 * last. checkPosting and checkContent are exported so that content can be checked without sending
 * it.
 */
import { SendMessageInput } from "../../src/model/clientFrames";
import { exceedsContentLimit, isEncryptedContent } from "../../src/model/keys";
import { isNestedTooDeeply } from "../../src/model/receivedContent";
import type { Change } from "../Change";
import { addEventAt, nextSeq } from "../chats/events";
import { type ChatRow, type Membership, memberIn } from "../chats/membership";
import { requirePosting } from "../chats/rights";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { on } from "../frameHandler";
import { requireBlobs } from "../media/blobs";
import { bindViewOnce } from "../media/viewOnce";
import { MESSAGES } from "../messages";
import { refuseUnreachable } from "../people/blocking";
import { pushMessage } from "../pushes/messagePushes";
import type { Store } from "../store";
import { isoTime } from "../times";
import { noteEnvelope } from "./envelopes";
import { type MessageRow, messageView } from "./messageRows";

/**
 * The conversation is named by the path, so the body is checked without it and the path's id is
 * filled in.
 */
export const sendingEndpoints = [
  signedIn(
    "POST /conversations/{id}/messages",
    SendMessageInput.omit({ conversationId: true }),
    (change, { userId }, { path, body }) => ({
      message: messageView(sendMessage(change, userId, { ...body, conversationId: path.id })),
    }),
  ),
];

export const sendingFrames = [
  on("message.send", (change, { userId }, frame) => {
    const { seq, created_at } = sendMessage(change, userId, frame);
    return { seq, createdAt: isoTime(created_at) };
  }),
];

/**
 * A scheduled message has no client time, so it is optional here and stored as null.
 */
type NewMessage = Omit<SendMessageInput, "clientTs"> & { clientTs?: string };

/** A phone whose answer got lost sends again, sealed anew: the first copy stays. */
export function sendMessage(change: Change, senderId: string, input: NewMessage): MessageRow {
  const known = change.store.first<MessageRow>("select * from messages where id = ?", input.id);
  if (known) {
    // This comes before every other check, so a repeat gets its stored row even if the sender may
    // no longer post. The same id from another sender or for another chat is a conflict.
    if (known.sender_id === senderId && known.conversation_id === input.conversationId) return known;
    throw new Failure("conflict", MESSAGES.notAllowed);
  }
  const membership = memberIn(change.store, input.conversationId, senderId);
  // Only the service sums up a call: in a sealed chat these are the one kind that is not sealed.
  if (input.kind === "call") throw new Failure("bad_request", MESSAGES.notAllowed);
  const { attachmentIds = [] } = input;
  requireBlobs(change.store, attachmentIds);
  checkPosting(change.store, membership, input.content);
  const message = addMessage(change, membership.chat, senderId, input);
  // Works on the stored row, so it has to follow addMessage.
  if (message.kind === "viewonce") bindViewOnce(change.store, message, attachmentIds);
  pushMessage(change, membership.chat, message);
  return message;
}

export function checkPosting(store: Store, membership: Membership, content: object) {
  requirePosting(membership);
  checkContent(store, membership, content);
}

/** What every new or changed content must pass. */
export function checkContent(store: Store, { chat, member }: Membership, content: object) {
  refuseUnreachable(store, chat, member.user_id);
  // Once e2ee_since is set, the chat takes no plain content any more.
  if (chat.e2ee_since !== null && !isEncryptedContent(content)) {
    throw new Failure("forbidden", MESSAGES.sealedChat);
  }
  // Size and depth are limited for sealed content as well as for plain.
  if (exceedsContentLimit(content) || isNestedTooDeeply(content))
    throw new Failure("payload_too_large", MESSAGES.tooLarge);
}

/** Posts without asking whether the sender may. */
export function addMessage(
  change: Change,
  chat: ChatRow,
  senderId: string,
  message: Omit<NewMessage, "conversationId">,
): MessageRow {
  const { store, now } = change;
  // Drawn once and used for the row, the envelope and the event, which must all carry the same
  // seq.
  const seq = nextSeq(change, chat.id);
  const isSealed = isEncryptedContent(message.content);
  // Empty mentions are stored as null, like missing ones. The expiry is fixed at posting: with
  // expire_seconds at 60 it is now plus 60,000 ms, and a later change of the chat's setting isn't
  // applied here.
  const row: MessageRow = {
    id: message.id,
    conversation_id: chat.id,
    seq,
    sender_id: senderId,
    kind: message.kind,
    content: JSON.stringify(message.content),
    mentions: message.mentions?.length ? JSON.stringify(message.mentions) : null,
    reply_to_id: message.replyToId ?? null,
    client_ts: message.clientTs ?? null,
    created_at: now,
    edited_at: null,
    edited_seq: null,
    deleted_at: null,
    expires_at: chat.expire_seconds === null ? null : now + chat.expire_seconds * 1000,
  };
  store.put("messages", row);
  // The first sealed message seals the chat for good as far as this update goes: sent at 1000 it
  // sets e2ee_since to 1000, and one at 2000 leaves it there. A plain message passes null and
  // changes nothing.
  store.run(
    "update conversations set last_message_at = ?, e2ee_since = coalesce(e2ee_since, ?) where id = ?",
    now,
    isSealed ? now : null,
    chat.id,
  );
  noteEnvelope(store, senderId, { chatId: chat.id, messageSeq: seq }, message.content);
  const event = { type: "message.new" as const, message: messageView(row) };
  // addEventAt takes the seq drawn above, where a newly drawn one would set the event apart from
  // its message.
  addEventAt(change, chat.id, seq, senderId, event, { id: row.id, seq });
  return row;
}
