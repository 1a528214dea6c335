/** Nothing starts a page but its reader. */
export function defineNotificationTask() {}
