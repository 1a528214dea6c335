/*
 * Words the time left in minutes, then in hours, and from a day on as a date.
 */
import { t } from "../../foundation/i18n";
import { datePiece } from "../../ui/datePieces";
import { formatTime } from "../../ui/dates";

const MINUTE_MS = 60_000;

/** When a poll that is still open will end. */
export function pollEndText(closesAt: number, now: number): string {
  // Rounded up and at least 1, before the limits are compared: 59.5 minutes count as 60 and read
  // "1 h".
  const minutes = Math.max(1, Math.ceil((closesAt - now) / MINUTE_MS));
  if (minutes < 60) return t("Ends in {count} min", { count: minutes });
  // To the nearest hour: 90 minutes give 1.5 and read "2 h".
  if (minutes < 24 * 60) return t("Ends in {count} h", { count: Math.round(minutes / 60) });
  return t("Ends {when}", { when: `${datePiece("shortDay", closesAt)}, ${formatTime(closesAt)}` });
}
