import { t } from "../../foundation/i18n";
import { addDays, isoDay } from "../../foundation/rules/days";
import { datePiece } from "../../ui/datePieces";
import { formatTime, isSameDay } from "../../ui/dates";

interface Presence {
  online: boolean;
  lastSeenAt?: string | null;
}

/** Null when nothing is known or the person doesn't say. */
export function presenceText(presence: Presence | null | undefined, now = Date.now()): string | null {
  if (!presence) return null;
  if (presence.online) return t("online");
  const seenAt = Date.parse(presence.lastSeenAt ?? "");
  if (Number.isNaN(seenAt)) return null;

  const time = formatTime(seenAt);
  if (isSameDay(seenAt, now)) return t("last seen today at {time}", { time });
  // By the calendar: a day of a clock change has 23 or 25 hours.
  const wasYesterday = isoDay(new Date(seenAt)) === addDays(isoDay(new Date(now)), -1);
  if (wasYesterday) return t("last seen yesterday at {time}", { time });
  return t("last seen {day} at {time}", { day: datePiece("date", seenAt), time });
}
