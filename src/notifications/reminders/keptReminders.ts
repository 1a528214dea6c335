import { inOrder } from "../../foundation/inOrder";
import type { NotificationContent, NotificationTime } from "../../platform/notificationContract";
import { notifications } from "../../platform/notifications";
import { REMINDER, REMINDERS_CHANNEL } from "../kinds";
import { accountOf, fieldsOf } from "../pushData";

export interface KeptReminder {
  id: string;
  when: NotificationTime;
  content: Pick<NotificationContent, "title" | "body" | "data">;
}

export type Keep = (reminders: KeptReminder[]) => Promise<void>;

/**
 * Holds one kind of reminder as it should be. The phone's own list is all that is known of them. One state is worked
 * in after the other, or an older one could bring back what is gone; those that are outdated by then are left out.
 * What `isNews` says stays: a push has brought it, and the database hasn't heard of it yet.
 */
export function reminderKeeper(
  prefix: string,
  meId: string,
  isNews: (id: string) => boolean = () => false,
): Keep {
  const inTurn = inOrder();
  let newest: KeptReminder[] | null = null;
  return (wanted) => {
    newest = wanted;
    return inTurn(async () => {
      if (newest !== wanted || !(await notifications.permission())?.granted) return;
      const all = await notifications.scheduled();
      const ids = new Set(wanted.map(({ id }) => id));
      for (const { id, data } of all) {
        const isOwn = id.startsWith(prefix) && [null, meId].includes(accountOf(data));
        if (isOwn && !ids.has(id) && !isNews(id)) await notifications.cancel(id);
      }
      // Another account can have one under the same name: it gives way, or a tap would lead there.
      const own = all.filter(({ data }) => accountOf(data) === meId);
      const tags = new Map(own.map(({ id, data }) => [id, fieldsOf(data)?.tag]));
      for (const reminder of wanted) {
        if (tags.get(reminder.id) === tagOf(reminder)) continue;
        await scheduleKept(reminder, meId).catch(() => {}); // a day that no calendar has must not keep the others away
      }
    });
  };
}

/** As its keeper will look for it. */
export function scheduleKept(reminder: KeptReminder, meId: string): Promise<void> {
  const { id, when, content } = reminder;
  const data = { ...content.data, type: REMINDER, tag: tagOf(reminder), to: meId };
  return notifications.schedule(id, { ...content, data, channel: REMINDERS_CHANNEL }, when);
}

/** What it was made from: when this changes, in another language for example, it is made anew. */
function tagOf({ when, content: { title } }: KeptReminder): string {
  if ("at" in when) return `${when.at}|${title}`;
  const { month, day, hour } = when;
  // The system has worked out the moment, and keeps to it when the phone comes into another time zone.
  const offset = new Date(new Date().getFullYear(), month - 1, day, hour).getTimezoneOffset();
  return [month, day, hour, offset, title].join("|");
}
