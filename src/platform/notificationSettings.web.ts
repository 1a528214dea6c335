import type { NotificationSettings } from "./notificationContract";

/** A browser has one switch, and asks for it itself. */
export const notificationSettings: NotificationSettings = { read: null, openFix: async () => {} };
