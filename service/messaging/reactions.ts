/*
 * Puts reactions on messages and takes them back, either as plain emoji rows or as sealed
 * envelopes, and tells whether a conversation can take sealed ones yet. Each change looks up the
 * message and its chat for the asker, writes or deletes the row, and adds a chat event only if
 * something changed. Setting goes through reactable, which also refuses unreachable chats; taking
 * back calls messageFor directly and skips that check.
 */
import { isAnswerReaction } from "../../src/model/answerReactions";
import { addEvent } from "../chats/events";
import { currentMemberIds, memberIn } from "../chats/membership";
import { Failure } from "../failure";
import { on } from "../frameHandler";
import { waitingForKeys } from "../keys/readiness";
import { MESSAGES } from "../messages";
import { refuseUnreachable } from "../people/blocking";
import { pushReaction } from "../pushes/messagePushes";
import type { Store } from "../store";
import { noteEnvelope } from "./envelopes";
import { messageFor } from "./messageRows";

// Who sets a reaction that is there already, or takes back one that is not, causes no event: phones would
// count it twice.
export const reactionFrames = [
  on("reaction.set", (change, { userId }, { messageId, emoji }) => {
    const { message, chat } = reactable(change.store, messageId, userId);
    const isNew = change.store.run(
      "insert or ignore into reactions (message_id, user_id, emoji, created_at) values (?, ?, ?, ?)",
      messageId,
      userId,
      emoji,
      change.now,
    );
    if (!isNew) return;
    addEvent(change, chat.id, userId, { type: "reaction.added", messageId, userId, emoji }, message);
    // An emoji that counts as an answer still makes the event above, but no push.
    if (!isAnswerReaction(emoji)) pushReaction(change, chat, message, userId, emoji);
  }),

  on("reaction.unset", (change, { userId }, { messageId, emoji }) => {
    const { message, chat } = messageFor(change.store, messageId, userId);
    const wasThere = change.store.run(
      "delete from reactions where message_id = ? and user_id = ? and emoji = ?",
      messageId,
      userId,
      emoji,
    );
    if (wasThere) {
      addEvent(change, chat.id, userId, { type: "reaction.removed", messageId, userId, emoji }, message);
    }
  }),

  on("reactions.sealable", ({ store }, { userId }, { conversationId }) => {
    // Called for its check alone, before anything about the members' keys is told.
    memberIn(store, conversationId, userId);
    // One current member still waiting for keys is enough to make this false.
    return { sealable: waitingForKeys(store, currentMemberIds(store, conversationId)).length === 0 };
  }),

  on("reaction.sealed.set", (change, { userId }, { messageId, reactionId, sealed, answer = false }) => {
    const { message, chat } = reactable(change.store, messageId, userId);
    const known = change.store.first<{ message_id: string; user_id: string; sealed: string }>(
      "select * from sealed_reactions where id = ?",
      reactionId,
    );
    // The id comes from the client, and put below replaces a row that has it. Without this check a
    // reused id would overwrite another person's reaction, or move one to another message.
    if (known && (known.user_id !== userId || known.message_id !== messageId)) {
      throw new Failure("conflict", MESSAGES.notAllowed);
    }
    // The same envelope sent again ends here without an event. A different one under the same id
    // goes on and replaces the stored row, created_at included.
    if (known?.sealed === JSON.stringify(sealed)) return;
    change.store.put("sealed_reactions", {
      id: reactionId,
      message_id: messageId,
      user_id: userId,
      sealed: JSON.stringify(sealed),
      created_at: change.now,
    });
    noteEnvelope(change.store, userId, { chatId: chat.id, messageSeq: message.seq }, sealed);
    const event = { type: "reaction.sealed.added" as const, messageId, userId, reactionId, sealed, answer };
    addEvent(change, chat.id, userId, event, message);
    // A replaced envelope and an answer cause no push. The emoji is null because only the sealed
    // form is at hand here.
    if (!known && !answer) pushReaction(change, chat, message, userId, null);
  }),

  on("reaction.sealed.unset", (change, { userId }, { messageId, reactionIds }) => {
    const { message, chat } = messageFor(change.store, messageId, userId);
    for (const reactionId of reactionIds) {
      const wasThere = change.store.run(
        "delete from sealed_reactions where id = ? and message_id = ? and user_id = ?",
        reactionId,
        messageId,
        userId,
      );
      // An id that is unknown, listed twice, or of another message or person deletes nothing and
      // is passed over: three ids of which one matches give one event, not an error.
      if (!wasThere) continue;
      const event = { type: "reaction.sealed.removed" as const, messageId, userId, reactionId };
      addEvent(change, chat.id, userId, event, message);
    }
  }),
];

function reactable(store: Store, messageId: string, userId: string) {
  const found = messageFor(store, messageId, userId);
  refuseUnreachable(store, found.chat, userId);
  return found;
}
