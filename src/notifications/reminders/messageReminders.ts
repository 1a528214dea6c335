/*
 * Sets, renames and cancels the reminders that a person asked for on single messages. The phone's
 * list of scheduled notifications is the one record of them, so message and time are written into
 * the id and read back from there, while account and chat travel in `data`. A change to the form
 * of the id has to be made in all the places that cut it up.
 */
import { t } from "../../foundation/i18n";
import { notifications } from "../../platform/notifications";
import { REMINDER, REMINDERS_CHANNEL } from "../kinds";
import { fieldsOf } from "../pushData";

interface MessageReminder {
  /** The account that it is for. */
  to: string;
  /** In ms. */
  at: number;
  chatTitle: string;
  /** Whether the chat may be named on a locked phone. */
  previews: boolean;
  conversationId: string;
  messageId: string;
}

const PREFIX = "remind-";

export async function scheduleMessageReminder(reminder: MessageReminder): Promise<string> {
  const { to, at, chatTitle, previews, conversationId, messageId } = reminder;
  // Two times for one message are two reminders: "remind-message-1000" and "remind-message-1001".
  // The same time again gives the same id.
  const id = `${PREFIX}${messageId}-${at}`;
  const path = `/chat/${conversationId}?messageId=${messageId}`;
  const content = {
    ...reminderContent(chatTitle, previews),
    data: { to, type: REMINDER, path, conversationId, messageId, isDiscreet: !previews },
    channel: REMINDERS_CHANNEL,
  };
  await notifications.schedule(id, content, { at });
  return id;
}

export function reminderContent(chatTitle: string, previews: boolean) {
  return {
    title: previews ? t("Reminder · {chatTitle}", { chatTitle }) : t("Reminder"),
    body: t("You asked to be reminded about a message."),
  };
}

export async function hideReminderTitles(isMeant: (data: unknown) => boolean) {
  for (const { id, data } of await notifications.scheduled()) {
    if (!id.startsWith(PREFIX) || !isMeant(data)) continue;
    const content = { ...reminderContent("", false), data: { ...fieldsOf(data), isDiscreet: true } };
    // The time isn't in `data`, so it comes from the end of the id. Scheduling under the same id
    // keeps the moment and changes the words.
    const at = Number(id.slice(id.lastIndexOf("-") + 1));
    await notifications.schedule(id, { ...content, channel: REMINDERS_CHANNEL }, { at });
  }
}

/** All that were set for these messages, or those of them that `isMeant` says. */
export function cancelMessageReminders(
  messageIds: ReadonlySet<string>,
  isMeant: (data: unknown) => boolean = () => true,
): Promise<void> {
  // The message's id lies between the prefix and the last hyphen, as it may have hyphens itself.
  return cancelReminders(
    (id, data) => messageIds.has(id.slice(PREFIX.length, id.lastIndexOf("-"))) && isMeant(data),
  );
}

export function cancelConversationReminders(conversationId: string): Promise<void> {
  return cancelReminders((_, data) => {
    const { conversationId: chat, path } = fieldsOf(data) ?? {};
    // Without a `conversationId` in the data the path decides. Its question mark ends the id, so
    // that "chat" doesn't match "chat2".
    return (
      chat === conversationId || (typeof path === "string" && path.startsWith(`/chat/${conversationId}?`))
    );
  });
}

async function cancelReminders(isMeant: (id: string, data: unknown) => boolean) {
  for (const { id, data } of await notifications.scheduled()) {
    if (id.startsWith(PREFIX) && isMeant(id, data)) await notifications.cancel(id);
  }
}
