/*
 * Edits, deletes and pins messages that were already sent. Each frame first gets the message
 * through messageFor, which also proves that the asker may see it, then checks their right to the
 * change, writes it and adds an event to the chat. wipeMessage does the emptying for a deletion
 * and is shared with the expiry of messages, which adds no event of its own.
 */
import { isGroupAdmin } from "../../src/model/conversations";
import { LIMITS } from "../../src/model/limits";
import type { Change } from "../Change";
import { addEvent, addEventAt, nextSeq } from "../chats/events";
import { requireRight } from "../chats/rights";
import { Failure } from "../failure";
import { on } from "../frameHandler";
import { MESSAGES } from "../messages";
import { pushGone } from "../pushes/messagePushes";
import { noteEnvelope } from "./envelopes";
import { type MessageRow, messageFor } from "./messageRows";
import { checkContent } from "./sending";

export const changingFrames = [
  on("message.edit", (change, { userId }, { messageId, content }) => {
    const { message, ...membership } = messageFor(change.store, messageId, userId);
    // A group's admins may delete what others wrote, but nobody may edit it.
    if (message.sender_id !== userId || message.kind === "viewonce" || message.kind === "call") {
      throw new Failure("forbidden", MESSAGES.notAllowed);
    }
    // A poll is closed by an edit, however old it is.
    if (message.kind !== "poll" && change.now - message.created_at > LIMITS.EDIT_WINDOW_MS) {
      // Age counts from the sending, not from the last edit, so editing does not prolong the
      // window. A message exactly as old as the window can still be edited.
      throw new Failure("forbidden", MESSAGES.editTooLate);
    }
    checkContent(change.store, membership, content);
    // The number is taken before the update because the row and the event must carry the same one.
    // History compares edited_seq with the point where somebody left, then looks for the older
    // content among the events up to there.
    const seq = nextSeq(change, message.conversation_id);
    change.store.run(
      "update messages set content = ?, edited_at = ?, edited_seq = ? where id = ?",
      JSON.stringify(content),
      change.now,
      seq,
      messageId,
    );
    // The envelope is noted under the message's own seq and not the edit's.
    noteEnvelope(change.store, userId, { chatId: message.conversation_id, messageSeq: message.seq }, content);
    const event = { type: "message.edited" as const, messageId, content, editedAt: change.time };
    addEventAt(change, message.conversation_id, seq, userId, event, message);
  }),

  on("message.delete", (change, { userId }, { messageId }) => {
    const { message, chat, member } = messageFor(change.store, messageId, userId);
    const isOwn = message.sender_id === userId;
    // In a direct chat only the sender may delete. In a group its admins may too.
    if (!isOwn && !(chat.kind === "group" && isGroupAdmin(member.role))) {
      throw new Failure("forbidden", MESSAGES.notAllowed);
    }
    wipeMessage(change, message);
    const event = { type: "message.deleted" as const, messageId, deletedAt: change.time };
    addEvent(change, chat.id, userId, event, message);
  }),

  on("message.pin", (change, { userId }, { messageId, pinned }) => {
    const { message, chat, member } = messageFor(change.store, messageId, userId);
    requireRight("pinMessages", chat, member);
    const { count } = change.store.first<{ count: number }>(
      "select count(*) as count from pins where conversation_id = ?",
      chat.id,
    )!;
    const isPinned = change.store.first("select 1 from pins where message_id = ?", messageId) !== undefined;
    // Asking for what is already so changes nothing and tells nobody. It comes before the limit,
    // so pinning a pinned message again gives no conflict in a full chat.
    if (isPinned === pinned) return;
    if (!pinned) {
      change.store.run("delete from pins where message_id = ?", messageId);
    } else {
      // The count is from before the insert: with a limit of 3, a message is pinned at a count of
      // 2 and refused at 3.
      if (count >= LIMITS.MAX_PINNED_MESSAGES) throw new Failure("conflict", MESSAGES.tooManyPins);
      change.store.put("pins", {
        message_id: messageId,
        conversation_id: chat.id,
        pinned_by: userId,
        pinned_at: change.now,
      });
    }
    addEvent(
      change,
      chat.id,
      userId,
      { type: pinned ? "message.pinned" : "message.unpinned", messageId },
      message,
    );
  }),
];

/** Takes the content out of everything that is kept, the events for phones that were away too. */
export function wipeMessage(change: Change, message: MessageRow) {
  const { store, now, time } = change;
  const { id } = message;
  pushGone(change, message);
  // The row stays, so the message keeps its place in the history as an empty one. The content must
  // remain valid JSON, because messageView parses it.
  store.run("update messages set content = '{}', mentions = null, deleted_at = ? where id = ?", now, id);
  // A new message's event holds a copy of the whole message, so its content and mentions go there
  // too. It also gets deletedAt, so a phone that reads it late sees at once that the message is
  // gone.
  store.run(
    `update events set event = json_remove(
       json_set(event, '$.message.content', json('{}'), '$.message.deletedAt', ?), '$.message.mentions')
     where message_id = ? and event ->> '$.type' = 'message.new'`,
    time,
    id,
  );
  // Edit events carry their content at the top level and not under a message. There is one for
  // each edit, and this empties them all. The events themselves stay, so the chat's numbering
  // keeps no hole.
  store.run(
    `update events set event = json_set(event, '$.content', json('{}'))
     where message_id = ? and event ->> '$.type' = 'message.edited'`,
    id,
  );
  for (const table of ["reactions", "sealed_reactions", "pins"]) {
    // A table's name cannot be bound as a parameter. It may stand in the text because it comes
    // from the fixed list above.
    store.run(`delete from ${table} where message_id = ?`, id);
  }
}
