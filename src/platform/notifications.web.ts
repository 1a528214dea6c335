/*
 * Shows notifications with the browser's own Notification objects and keeps the open ones in a map
 * by id. Where they aren't offered, permission is null and show does nothing; push tokens and
 * reminders end in an error. A tap goes from onclick to the listeners of onResponse.
 */
import type { NotificationPermission, NotificationResponse, Notifications } from "./notificationContract";

const TAP = "tap";

/** Chrome on Android shows notifications of service workers alone. */
const isOffered = "Notification" in window && !/Android/.test(navigator.userAgent);

const shown = new Map<string, { notification: Notification; title: string | null; shownAt: number }>();
const listeners = new Set<(response: NotificationResponse) => void>();

/** They live as long as the page: nothing can come at a later time. */
export const notifications: Notifications = {
  getsPushes: false,
  canSchedule: false,
  asksAnytime: false,
  goWhenRead: true,
  permission: async () => permission(),
  async askPermission() {
    if (isOffered) await Notification.requestPermission();
    return permission();
  },
  pushToken: async () => {
    throw new Error("Pages get no pushes");
  },

  setUp() {},
  defineTask() {},

  async shown() {
    return [...shown].map(([id, { notification, title, shownAt }]) => ({
      ...{ id, title, data: notification.data, shownAt },
    }));
  },
  async show(id, { title = null, subtitle, body, data, isSilent }) {
    if (!permission()?.granted) return;
    // Empty parts drop out: "Anna" and "Team" give "Anna · Team", and without a title the page's
    // own stands in.
    const heading = [title ?? document.title, subtitle].filter(Boolean).join(" · ");
    // The id as tag makes the browser replace an open notification instead of adding a second.
    const notification = new Notification(heading, { body, data, tag: id, silent: isSilent ?? false });
    notification.onclick = () => {
      window.focus();
      notification.close();
      const request = { identifier: id, content: { data } };
      for (const listener of listeners) listener({ actionIdentifier: TAP, notification: { request } });
    };
    notification.onclose = () => {
      // A replaced notification may close when its successor is already in the map under the same
      // id, and that entry must stay.
      if (shown.get(id)?.notification === notification) shown.delete(id);
    };
    shown.set(id, { notification, title, shownAt: Date.now() });
  },
  async dismiss(id) {
    shown.get(id)?.notification.close();
    shown.delete(id);
  },

  scheduled: async () => [],
  schedule: async () => {
    throw new Error("Pages can't be reminded later");
  },
  cancel: async () => {},
  setBadge: null,

  onResponse(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
  forgetLastNotificationResponse() {},
};

// Nobody would answer to a tap on them.
window.addEventListener("pagehide", () => {
  for (const { notification } of shown.values()) notification.close();
});

function permission(): NotificationPermission | null {
  if (!isOffered) return null;
  // "default" means that nobody has answered yet; after a no, both are false.
  return {
    granted: Notification.permission === "granted",
    canAskAgain: Notification.permission === "default",
  };
}
