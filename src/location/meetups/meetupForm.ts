import { msg } from "../../foundation/i18n";
import type { MeetupContent } from "../../model/content";
import { LIMITS } from "../../model/limits";
import type { Address } from "../../platform/locationContract";
import type { Place } from "../map/mapGeometry";

export const STEP_MS = 15 * 60_000;
/** In the field, and of what the map says. */
export const MAX_TYPED_PLACE = 120;

const HOUR_MS = 60 * 60_000;
/** Tonight is no suggestion any more when it is this near. */
const TONIGHT_LEAD_MS = 45 * 60_000;

interface TimePreset {
  label: string;
  at: number;
}

export function timePresets(openedAt: number): TimePreset[] {
  const tonight = new Date(openedAt).setHours(20, 0, 0, 0);
  const tomorrow = new Date(openedAt);
  tomorrow.setDate(tomorrow.getDate() + 1);
  return [
    { label: msg("In 30 min"), at: upToStep(openedAt + HOUR_MS / 2) },
    { label: msg("In 1 h"), at: inAnHour(openedAt) },
    { label: msg("In 2 h"), at: upToStep(openedAt + 2 * HOUR_MS) },
    ...(tonight - openedAt > TONIGHT_LEAD_MS ? [{ label: msg("Tonight 20:00"), at: tonight }] : []),
    { label: msg("Tomorrow noon"), at: tomorrow.setHours(12, 0, 0, 0) },
  ];
}

export function inAnHour(openedAt: number): number {
  return upToStep(openedAt + HOUR_MS);
}

/** Never into the past. */
export function stepEarlier(at: number, now = Date.now()): number {
  return Math.max(at - STEP_MS, upToStep(now));
}

/** What people call the place, as far as the device's maps know. */
export function placeName(address: Address | undefined): string {
  if (!address) return "";
  const { name, street, streetNumber, city, district } = address;
  const spot = name && name !== streetNumber ? name : street;
  return [spot, city ?? district].filter(Boolean).join(", ").slice(0, MAX_TYPED_PLACE);
}

interface MeetupForm {
  center: Place | null;
  title: string;
  place: string;
  at: number;
}

/** Null while something is missing. */
export function meetupFrom({ center, title, place, at }: MeetupForm): MeetupContent | null {
  const name = title.trim().slice(0, LIMITS.MAX_MEETUP_TITLE_CHARS);
  if (!center || name === "") return null;
  const label = place.trim().slice(0, LIMITS.MAX_PLACE_LABEL_CHARS);
  return {
    ...{ type: "meetup", title: name, lat: center.lat, lng: center.lng },
    ...(label !== "" && { place: label }),
    at: new Date(at).toISOString(),
  };
}

function upToStep(time: number): number {
  return Math.ceil(time / STEP_MS) * STEP_MS;
}
