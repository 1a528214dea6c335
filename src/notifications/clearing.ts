import { stopAllRinging } from "../calls/phone/ringing";
import { forgetSharedKeys } from "../crypto/keyMirror";
import { notifications } from "../platform/notifications";
import { accountsHere } from "./accounts";
import { accountOf } from "./pushData";

/** When another account comes into use. Reminders stay: each says whose it is. */
export async function clearShownNotifications() {
  notifications.forgetLastNotificationResponse();
  forgetSharedKeys();
  await notifications.setBadge?.(0).catch(() => {});
  await stopAllRinging().catch(() => {}); // what people wrote must go all the same
  const shown = await notifications.shown();
  await Promise.allSettled(shown.map(({ id }) => notifications.dismiss(id)));
}

/** After a sign-out. */
export async function clearNotifications() {
  await Promise.allSettled([clearShownNotifications(), cancelStrayReminders()]);
}

/** Those of people who are no longer signed in on this phone. */
export async function cancelStrayReminders() {
  const accounts = await accountsHere();
  if (!accounts) return;
  const ids = accounts.map((me): string | null => me.id);
  for (const { id, data } of await notifications.scheduled()) {
    if (!ids.includes(accountOf(data))) await notifications.cancel(id);
  }
}
