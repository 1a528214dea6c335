import { notifications } from "../platform/notifications";
import { cancelConversationReminders, cancelMessageReminders } from "./reminders/messageReminders";
import { retractMessages } from "./sealedNotifications";

let gone = new Set<string>();

/** A chat that is cleared loses thousands of messages at once: the phone's lists are read once for all. */
export function onMessageGone(messageId: string) {
  if (gone.size === 0) queueMicrotask(forgetMessages);
  gone.add(messageId);
}

export function onConversationGone(conversationId: string) {
  cancelConversationReminders(conversationId).catch(ignore);
}

function forgetMessages() {
  const messageIds = gone;
  gone = new Set();
  retractMessages(messageIds, notifications).catch(ignore);
  cancelMessageReminders(messageIds).catch(ignore);
}

/** A system that doesn't answer now shows a little too much, which its owner can wipe away. */
function ignore() {}
