import type { HistoryPage } from "../../foundation/endpoints";
import type { ConversationEvent } from "../../model/events";
import { isJsonObject } from "../../model/json";

/** A page of history as the service would send it after these events, of which it may not have known yet. */
export function pageAsOfNow(page: HistoryPage, events: ConversationEvent[]): HistoryPage {
  let { messages, reactions, sealedReactions = [] } = page;
  for (const event of events) {
    switch (event.type) {
      case "message.edited": {
        const { messageId, content, editedAt } = event;
        messages = messages.map((message) => {
          const isOlder = message.id === messageId && (message.editedAt ?? "") < editedAt;
          return isOlder ? { ...message, content, editedAt } : message;
        });
        break;
      }
      case "message.deleted": {
        // That it is deleted, the stored message says already.
        const { messageId } = event;
        reactions = reactions.filter((one) => one.messageId !== messageId);
        sealedReactions = sealedReactions.filter((one) => !isJsonObject(one) || one.messageId !== messageId);
        break;
      }
      case "reaction.added":
      case "reaction.removed": {
        const { messageId, userId, emoji, createdAt } = event;
        reactions = reactions.filter(
          (one) => one.messageId !== messageId || one.userId !== userId || one.emoji !== emoji,
        );
        // An own one may still wait here, though the message is gone by now.
        const isDeleted = messages.some(({ id, deletedAt }) => id === messageId && deletedAt !== null);
        if (event.type === "reaction.added" && !isDeleted)
          reactions.push({ messageId, userId, emoji, createdAt });
        break;
      }
      case "reaction.sealed.added":
      case "reaction.sealed.removed": {
        const { reactionId: id, messageId, userId, createdAt } = event;
        sealedReactions = sealedReactions.filter((one) => !isJsonObject(one) || one.id !== id);
        if (event.type === "reaction.sealed.added") {
          sealedReactions.push({ id, messageId, userId, sealed: event.sealed, createdAt });
        }
      }
    }
  }
  return { ...page, messages, reactions, sealedReactions };
}
