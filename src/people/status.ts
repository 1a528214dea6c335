/*
 * Decides what a status shows and how long it lasts. activeStatus drops empty and expired ones,
 * and statusLine joins what is left into one text. statusExpiry turns a chosen duration into the
 * time that activeStatus later compares with now, both in milliseconds since the epoch.
 */
import type { User } from "../db/peopleQueries";
import { msg } from "../foundation/i18n";

type StatusOwner = Pick<User, "statusEmoji" | "statusText" | "statusExpiresAt">;

interface ShownStatus {
  emoji: string | null;
  text: string;
}

const HOUR_MS = 3_600_000;

export const STATUS_PRESETS = [
  { emoji: "💼", text: msg("At work") },
  { emoji: "🎧", text: msg("Focusing") },
  { emoji: "🏋️", text: msg("At the gym") },
  { emoji: "🍕", text: msg("Eating") },
  { emoji: "🚗", text: msg("Driving") },
  { emoji: "✈️", text: msg("Travelling") },
  { emoji: "📚", text: msg("Studying") },
  { emoji: "🎮", text: msg("Gaming") },
  { emoji: "🎉", text: msg("Out with friends") },
  { emoji: "🌴", text: msg("On holiday") },
  { emoji: "😴", text: msg("Sleeping") },
  { emoji: "🤒", text: msg("Feeling sick") },
] as const;

export const STATUS_DURATIONS = [
  { key: "1h", label: msg("1 hour") },
  { key: "4h", label: msg("4 hours") },
  { key: "today", label: msg("Today") },
  { key: "week", label: msg("This week") },
  { key: "never", label: msg("Don't clear") },
] as const;

/**
 * Taken from the table above: a key added there also needs a case in statusExpiry.
 */
export type StatusDuration = (typeof STATUS_DURATIONS)[number]["key"];

/** What somebody shows beside their name, while it counts. */
export function activeStatus(user: StatusOwner | null | undefined, now = Date.now()): ShownStatus | null {
  if (!user || (!user.statusEmoji && !user.statusText)) return null;
  // Null never expires; at the very moment of expiry the status is already over.
  if (user.statusExpiresAt !== null && user.statusExpiresAt <= now) return null;
  return { emoji: user.statusEmoji, text: user.statusText ?? "" };
}

export function statusLine(user: StatusOwner | null | undefined, now = Date.now()): string | null {
  const status = activeStatus(user, now);
  // The filter drops a missing emoji or an empty text, so no stray space is left.
  return status && [status.emoji, status.text].filter(Boolean).join(" ");
}

/** When a status set now ends; null for never. */
export function statusExpiry(duration: StatusDuration, now = Date.now()): number | null {
  switch (duration) {
    case "1h":
      return now + HOUR_MS;
    case "4h":
      return now + 4 * HOUR_MS;
    case "today":
      // In the phone's own time zone. Chosen at 23:30, it lasts just under half an hour.
      return new Date(now).setHours(23, 59, 59, 999);
    case "week":
      // Counted from now, whatever the weekday.
      return now + 7 * 24 * HOUR_MS;
    case "never":
      return null;
  }
}
