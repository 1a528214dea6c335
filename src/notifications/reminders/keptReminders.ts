import { inOrder } from "../../foundation/inOrder";
import type { NotificationContent, NotificationTime } from "../../platform/notificationContract";
import { notifications } from "../../platform/notifications";
import { REMINDERS_CHANNEL } from "../kinds";
import { accountOf, fieldsOf } from "../pushData";

export interface KeptReminder {
  id: string;
  /** What it was made from: when this changes, it is made anew. */
  tag: string;
  when: NotificationTime;
  content: Pick<NotificationContent, "title" | "body" | "data">;
}

export type Keep = (reminders: KeptReminder[]) => Promise<void>;

/**
 * Holds one kind of reminder as it should be. The phone's own list is all that is known of them. One state is worked
 * in after the other, or an older one could bring back what is gone; those that are outdated by then are left out.
 */
export function reminderKeeper(prefix: string, meId: string): Keep {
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
        if (isOwn && !ids.has(id)) await notifications.cancel(id);
      }
      const tags = new Map(all.map(({ id, data }) => [id, fieldsOf(data)?.tag]));
      for (const { id, tag, when, content } of wanted) {
        if (tags.get(id) === tag) continue;
        const data = { ...content.data, tag, to: meId };
        const made = notifications.schedule(id, { ...content, data, channel: REMINDERS_CHANNEL }, when);
        await made.catch(() => {}); // a day that no calendar has must not keep the others away
      }
    });
  };
}
