import { t, tn } from "../foundation/i18n";
import { EXPIRE_SECONDS } from "../model/limits";

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const WEEK = 7 * DAY;

/** How long disappearing messages last. */
export function formatExpiry(seconds: number): string {
  if (seconds < MINUTE) return `${seconds} s`;
  if (seconds < HOUR) return t("{value} min", { value: Math.round(seconds / MINUTE) });
  if (seconds < DAY) return `${Math.round(seconds / HOUR)} h`;
  if (seconds < WEEK) return tn(Math.round(seconds / DAY), "1 day", "{count} days");
  return tn(Math.round(seconds / WEEK), "1 week", "{count} weeks");
}

/** The time left on a message, rounded up: it never shows nothing before it is over. */
export function formatRemaining(endsAt: number, now = Date.now()): string {
  const seconds = Math.max(0, endsAt - now) / 1000;
  if (seconds < MINUTE) return `${Math.ceil(seconds)} s`;
  if (seconds < HOUR) return t("{value} min", { value: Math.ceil(seconds / MINUTE) });
  if (seconds < DAY) return `${Math.ceil(seconds / HOUR)} h`;
  return `${Math.ceil(seconds / DAY)} d`;
}

/** Labels are worded at each read, so they follow the language. */
export const EXPIRY_OPTIONS: { readonly label: string; readonly value: number | null }[] = [
  {
    value: null,
    get label() {
      return t("Off");
    },
  },
  ...EXPIRE_SECONDS.map((value) => ({
    value,
    get label() {
      return formatExpiry(value);
    },
  })),
];
