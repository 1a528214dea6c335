import { notifications } from "../platform/notifications";
import { fieldsOf } from "./pushData";
import { hideReminderTitles } from "./reminders/messageReminders";
import { dismissWhere } from "./sealedNotifications";

/** A chat was locked, or previews were turned off: what is on show and planned was made before that. */
export async function hideWords(meId: string, isDiscreet: (conversationId: string) => boolean) {
  const hasWords = (data: unknown) => {
    const { to = meId, conversationId, isDiscreet: hasNone } = fieldsOf(data) ?? {};
    return to === meId && typeof conversationId === "string" && !hasNone && isDiscreet(conversationId);
  };
  await dismissWhere(hasWords, notifications);
  await hideReminderTitles(hasWords);
}
