/*
 * Turns the raw fields of a device into its place in the list and the words shown for it. The time
 * is a parameter that defaults to the present, so callers can use one moment for many rows.
 */
import { t } from "../../foundation/i18n";
import type { Device } from "../../model/account";
import { formatDayLabel, timeAgo } from "../../ui/dates";

const STILL_ACTIVE_MS = 5 * 60_000;
const WEEK_MS = 7 * 24 * 60 * 60_000;

/** This one first, then the ones used last. */
export function sortDevices(devices: readonly Device[]): Device[] {
  // Sorts a copy, as sort changes its array. The current device counts 1 and the others 0; a tie
  // gives 0 and lets the time decide.
  return [...devices].sort((a, b) => Number(b.current) - Number(a.current) || lastSeen(b) - lastSeen(a));
}

export function platformName(platform: Device["platform"]): string {
  if (platform === "web") return t("Browser");
  return platform === "ios" ? "iOS" : "Android";
}

export function lastActiveLabel(device: Device, now = Date.now()): string {
  if (device.current) return t("Active now");
  if (!device.lastSeenAt) return t("No recent activity");
  const age = now - lastSeen(device);
  // A time slightly in the future gives a negative age and lands here too.
  if (age < STILL_ACTIVE_MS) return t("Active now");
  if (age < WEEK_MS) return t("Active {value}", { value: timeAgo(lastSeen(device), now) });
  return t("Last active {value}", { value: formatDayLabel(lastSeen(device), now) });
}

export function signedInLabel(createdAt: string, now = Date.now()): string {
  const day = formatDayLabel(Date.parse(createdAt), now);
  return [t("Today"), t("Yesterday")].includes(day)
    ? t("Signed in {value}", { value: day.toLowerCase() })
    : t("Signed in on {day}", { day });
}

function lastSeen({ lastSeenAt }: Device): number {
  // Zero is older than any real visit, which sorts devices never seen last.
  return lastSeenAt ? Date.parse(lastSeenAt) : 0;
}
