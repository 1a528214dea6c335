/** Browsers don't tell what keeps notifications away. They are asked to show them: `BrowserNotificationsNudge`. */
export function CheckupNudge() {
  return null;
}
