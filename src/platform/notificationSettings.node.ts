import type { NotificationSettings } from "./notificationContract";

/** Tests put their own answers in place of these. */
export const notificationSettings: NotificationSettings = { read: null, openFix: async () => {} };
