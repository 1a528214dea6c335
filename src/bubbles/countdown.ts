/*
 * Splits the time until a moment into parts and words it by the largest ones.
 */
import { t } from "../foundation/i18n";

export function timeLeft(target: number, now: number) {
  // Part seconds are dropped, and a moment already past gives zeros instead of negative parts.
  const seconds = Math.max(0, Math.floor((target - now) / 1000));
  return {
    days: Math.floor(seconds / 86_400),
    hours: Math.floor((seconds % 86_400) / 3600),
    minutes: Math.floor((seconds % 3600) / 60),
    seconds: seconds % 60,
    done: target <= now,
  };
}

/** Roughly how far off a moment is. */
export function countdownWords(target: number, now: number): string {
  const { days, hours, minutes, seconds, done } = timeLeft(target, now);
  if (done) return "now";
  // From two days on the hours are left out: 49 h reads "in 2 days", but 25 h reads "in 1 day 1
  // h".
  if (days >= 2) return t("in {days} days", { days });
  if (days === 1) return t("in 1 day {hours} h", { hours });
  if (hours > 0) return t("in {hours} h {minutes} min", { hours, minutes });
  if (minutes > 0) return t("in {minutes} min", { minutes });
  return t("in {seconds} s", { seconds });
}
