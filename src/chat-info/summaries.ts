/*
 * Puts a chat's notification level and its shared content into one short line each. `muteEnd`
 * words the end of a mute by how far off it is.
 */
import { t, tn } from "../foundation/i18n";
import type { NotifyLevel } from "../model/enumerations";
import { datePiece } from "../ui/datePieces";
import { formatTime, isSameDay } from "../ui/dates";

const DAY_MS = 86_400_000;
/** Nobody mutes a chat for five years: it is the mute without an end. */
const ENDLESS_MUTE_MS = 5 * 365 * DAY_MS;
/** Further ahead, a weekday's name could mean another week. */
const WEEKDAY_LABEL_MS = 6 * DAY_MS;

interface Notifications {
  level: NotifyLevel;
  until: number | null;
}

/**
 * At level "all" the answer is given before `until` is looked at, so an end that is still stored
 * shows nowhere.
 */
export function notificationSummary({ level, until }: Notifications, now = Date.now()): string {
  if (level === "all") return t("All messages");
  const what = level === "mentions" ? t("Mentions and replies") : t("Nothing");
  return `${what} · ${muteEnd(until, now)}`;
}

export function sharedSummary({ media, files }: { media: number; files: number }): string {
  // A count of zero becomes `false` and is filtered out, so no separator is left over. With both
  // at zero, the general text is used.
  const parts = [
    media > 0 && tn(media, "1 photo or video", "{count} photos and videos"),
    files > 0 && tn(files, "1 file", "{count} files"),
  ].filter(Boolean);
  return parts.join(" · ") || t("Photos, videos, documents and links");
}

function muteEnd(until: number | null, now: number): string {
  if (until === null || until - now > ENDLESS_MUTE_MS) return t("until you turn them back on");
  const time = formatTime(until);
  if (isSameDay(until, now)) return t("until {time}", { time });
  // From Wednesday 14:00, next Tuesday 13:00 is under six days away and gets its weekday. Next
  // Wednesday 13:00 is 6 days and 23 hours away and gets its date.
  const day = datePiece(until - now < WEEKDAY_LABEL_MS ? "weekday" : "date", until);
  return t("until {day} {time}", { day, time });
}
