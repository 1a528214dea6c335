import { msg, t } from "../foundation/i18n";
import { datePiece } from "./datePieces";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** The beginning of that day on this phone. All points in time here are milliseconds since 1970. */
export function startOfDay(at: number): number {
  return new Date(at).setHours(0, 0, 0, 0);
}

export function isSameDay(a: number, b: number): boolean {
  return startOfDay(a) === startOfDay(b);
}

export function formatTime(at: number): string {
  return datePiece("time", at);
}

/** For what has happened: "Today", "Yesterday", a weekday, then the date. */
export function formatDayLabel(at: number, now = Date.now()): string {
  const daysAgo = calendarDays(at, now);
  if (daysAgo === 0) return t("Today");
  if (daysAgo === 1) return t("Yesterday");
  if (daysAgo < 6) return datePiece("weekday", at);
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return datePiece(isThisYear ? "date" : "dateWithYear", at);
}

/** What fits at the end of a row. */
export function formatListStamp(at: number, now = Date.now()): string {
  return isSameDay(at, now) ? formatTime(at) : formatDayLabel(at, now);
}

export function formatStamp(at: number): string {
  return `${datePiece("dateWithYear", at)}, ${formatTime(at)}`;
}

export function timeAgo(at: number, now = Date.now()): string {
  const elapsed = Math.max(0, now - at);
  if (elapsed < 45_000) return t("just now");
  if (elapsed < HOUR_MS) return t("{value} min ago", { value: Math.round(elapsed / MINUTE_MS) });
  if (elapsed < DAY_MS) return t("{value} h ago", { value: Math.round(elapsed / HOUR_MS) });
  if (elapsed < 2 * DAY_MS) return t("yesterday");
  return t("{value} days ago", { value: Math.round(elapsed / DAY_MS) });
}

/** A running timer: "1:05", and "1:02:05" from an hour on. */
export function formatClock(durationMs: number): string {
  const seconds = Math.max(0, Math.floor(durationMs / 1000));
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor((seconds % 3600) / 60);
  const lead = hours > 0 ? `${hours}:${twoDigits(minutes)}` : String(minutes);
  return `${lead}:${twoDigits(seconds % 60)}`;
}

/** The local minute of a day ("2027-03-28") and a clock ("09:30"). */
export function instant(day: string, clock: string): Date {
  const [year = 1970, month = 1, date = 1] = day.split("-").map(Number);
  const [hour = 0, minute = 0] = clock.split(":").map(Number);
  return new Date(year, month - 1, date, hour, minute);
}

/** The next quarter hour after a clock, or the last one before it. Null rather than another day. */
export function stepClock(clock: string, direction: number): string | null {
  const [hour = 0, minute = 0] = clock.split(":").map(Number);
  const quarters = (hour * 60 + minute) / 15;
  const next = direction > 0 ? Math.floor(quarters) + 1 : Math.ceil(quarters) - 1;
  if (next < 0 || next >= 24 * 4) return null;
  return `${twoDigits(Math.floor(next / 4))}:${twoDigits((next % 4) * 15)}`;
}

export function timeOf(at: Date): string {
  return datePiece("clock", at);
}

/** "Sun 9:00": after midnight nobody is sure which day "tomorrow" is. */
export function dayAndTime(at: Date): string {
  return `${datePiece("shortWeekday", at)} ${timeOf(at)}`;
}

/** For what is to come, standing alone: "18:00", "Tomorrow 18:00", "Fri 18:00", "3 May, 18:00". */
export function whenLabel(at: Date, now: Date): string {
  const time = timeOf(at);
  const days = calendarDays(now.getTime(), at.getTime());
  if (days === 0) return time;
  if (days === 1) return t("Tomorrow {time}", { time });
  if (days >= 2 && days <= 6) return dayAndTime(at);
  return `${datePiece("date", at)}, ${time}`;
}

/** The same inside a sentence. */
export function whenPhrase(at: Date, now: Date): string {
  const time = timeOf(at);
  const days = calendarDays(now.getTime(), at.getTime());
  if (days === 0) return t("at {time}", { time });
  if (days === 1) return t("tomorrow at {time}", { time });
  const piece = days >= 2 && days <= 6 ? "shortWeekday" : "date";
  return t("on {value} at {time}", { value: datePiece(piece, at), time });
}

export interface LaterPreset {
  /** From now. */
  minutes: number;
  label: string;
}

export interface LaterChoice {
  /** The same for the same kind of choice, whatever the day. */
  key: string;
  label: string;
  at: Date;
}

const EVENING_LEAD_MS = 45 * MINUTE_MS;

/** What to offer for a reminder or a message sent later. */
export function laterChoices(now: Date, presets: LaterPreset[]): LaterChoice[] {
  const choices = presets.map(({ minutes, label }) => ({
    key: `in-${minutes}`,
    label,
    at: new Date(now.getTime() + minutes * MINUTE_MS),
  }));
  const offer = (key: string, label: string, days: number, hour: number) =>
    choices.push({ key, label: t(label), at: atHour(now, days, hour) });

  if (atHour(now, 0, 20).getTime() - now.getTime() > EVENING_LEAD_MS)
    offer("evening", msg("This evening"), 0, 20);
  offer("tomorrow-9", msg("Tomorrow morning"), 1, 9);
  offer("tomorrow-18", msg("Tomorrow evening"), 1, 18);
  const daysToMonday = (8 - now.getDay()) % 7 || 7;
  if (daysToMonday > 1) offer("monday", msg("Monday morning"), daysToMonday, 9);
  return choices;
}

function atHour(now: Date, daysAhead: number, hour: number): Date {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysAhead, hour);
}

/** How many midnights lie between; rounded, since a day has 23 or 25 hours when the clocks change. */
function calendarDays(from: number, to: number): number {
  return Math.round((startOfDay(to) - startOfDay(from)) / DAY_MS);
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
