import type { RsvpState } from "../../model/content";
import { locale, t } from "../i18n";
import { addDays, isoDay } from "./days";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/** A meetup is live from so long before its time until so long after it. */
export const MEETUP_LEAD_MS = 12 * HOUR_MS;
export const MEETUP_TAIL_MS = 3 * HOUR_MS;
/** Who is this near to the place, this long before or after the time, has arrived. */
export const ARRIVAL_RADIUS_M = 150;
export const ARRIVAL_WINDOW_MS = HOUR_MS;

const EARTH_DIAMETER_M = 12_742_000;

interface Point {
  lat: number;
  lng: number;
}

/** Labels are worded at each read, so they follow the language. */
export const RSVP_OPTIONS: { state: RsvpState; readonly label: string; emoji: string }[] = [
  {
    state: "going",
    emoji: "👍",
    get label() {
      return t("Going");
    },
  },
  {
    state: "omw",
    emoji: "🏃",
    get label() {
      return t("On my way");
    },
  },
  {
    state: "here",
    emoji: "📍",
    get label() {
      return t("I'm here");
    },
  },
  {
    state: "no",
    emoji: "🙅",
    get label() {
      return t("Can't");
    },
  },
];

export function isMeetupLive(at: number, now = Date.now()): boolean {
  return at - MEETUP_LEAD_MS <= now && now <= at + MEETUP_TAIL_MS;
}

export function isArrivalTime(at: number, now = Date.now()): boolean {
  return Math.abs(now - at) <= ARRIVAL_WINDOW_MS;
}

/** A meetup opened from its message stays on the map although it is not live. */
export function withFocusedMeetup<Meetup extends { message: { id: string }; at: number }>(
  meetups: Meetup[],
  focused: Meetup | null | undefined,
): Meetup[] {
  if (!focused || meetups.some(({ message }) => message.id === focused.message.id)) return meetups;
  return [...meetups, focused].sort((a, b) => a.at - b.at);
}

/** Along the surface of the earth (haversine formula). */
export function distanceMeters(a: Point, b: Point): number {
  const half = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2;
  const h = half(b.lat - a.lat) + Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * half(b.lng - a.lng);
  // For points on opposite sides, rounding can lift the root just above 1.
  return EARTH_DIAMETER_M * Math.asin(Math.min(1, Math.sqrt(h)));
}

export function formatDistance(meters: number): string {
  if (meters < 1000) return `${Math.max(10, Math.round(meters / 10) * 10)} m`;
  const kilometers = meters / 1000;
  return `${kilometers < 10 ? kilometers.toFixed(1) : Math.round(kilometers)} km`;
}

/** On foot for short ways, else through town. */
export function etaMinutes(meters: number): number {
  const kmPerHour = meters < 2000 ? 5 : 25;
  return Math.max(1, Math.round((meters / 1000 / kmPerHour) * 60));
}

export function meetupWhen(at: number, now = Date.now()): string {
  const minutes = Math.round((at - now) / MINUTE_MS);
  if (Math.abs(minutes) <= 2) return t("now");
  if (minutes > 0 && minutes < 60) return t("in {minutes} min", { minutes });
  if (minutes < 0 && minutes > -60) return t("{value} min ago", { value: -minutes });

  const date = new Date(at);
  const time = date.toLocaleTimeString(locale(), { hour: "2-digit", minute: "2-digit" });
  const [day, today] = [isoDay(date), isoDay(new Date(now))];
  if (day === today) return minutes > 0 ? t("today {time}", { time }) : t("earlier today {time}", { time });
  if (day === addDays(today, 1)) return t("tomorrow {time}", { time });
  const dayText = date.toLocaleDateString(locale(), { weekday: "short", day: "numeric", month: "short" });
  return `${dayText} ${time}`;
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
