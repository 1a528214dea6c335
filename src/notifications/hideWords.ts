import { notifications } from "../platform/notifications";
import { fieldsOf } from "./pushData";
import { hideReminderTitles } from "./reminders/messageReminders";

/** A chat was locked, or previews were turned off: what is on show and planned was made before that. */
export async function hideWords(isDiscreet: (conversationId: string) => boolean) {
  await hideReminderTitles(isDiscreet);
  for (const { id, data } of await notifications.shown()) {
    const fields = fieldsOf(data);
    const chat = fields?.conversationId;
    if (typeof chat === "string" && isDiscreet(chat) && !fields?.isDiscreet) await notifications.dismiss(id);
  }
}
