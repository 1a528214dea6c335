import type { Me, UpdateMeRequest } from "../model/account";
import { LIMITS } from "../model/limits";
import { twoDigits } from "../ui/dates";
import { webLinkFrom } from "./webLink";

/** What the page for editing one's profile holds, beside the cover. */
export interface ProfileForm {
  bio: string;
  city: string;
  /** From 1. */
  month: number | null;
  day: number | null;
  /** One for each field, the empty ones too. */
  links: string[];
}

export type ProfileProblem = { kind: "day" } | { kind: "link"; link: string };

export function profileFormOf({ bio, city, birthday, links }: Me): ProfileForm {
  const [month = null, day = null] = birthday?.split("-").map(Number) ?? [];
  const fields = Array.from({ length: LIMITS.MAX_PROFILE_LINKS }, (_, index) => links[index] ?? "");
  return { bio: bio ?? "", city: city ?? "", month, day, links: fields };
}

/** Who was born on 29 February may say so. */
export function daysInMonth(month: number | null): number {
  return month === null ? 31 : new Date(2000, month, 0).getDate();
}

/** The same month again takes the birthday back. */
export function withMonth(form: ProfileForm, chosen: number): ProfileForm {
  const month = chosen === form.month ? null : chosen;
  return { ...form, month, day: form.day && Math.min(form.day, daysInMonth(month)) };
}

/** What keeps the profile from being saved, or what to save. */
export function readProfile({ bio, city, month, day, links }: ProfileForm): ProfileProblem | UpdateMeRequest {
  if (month !== null && day === null) return { kind: "day" };
  const addresses = links.map(asLink).filter(Boolean);
  const wrong = addresses.find((address) => !isWebLink(address));
  if (wrong) return { kind: "link", link: wrong.replace("https://", "") };
  return {
    bio: bio.trim() || null,
    city: city.trim() || null,
    birthday: month && day ? `${twoDigits(month)}-${twoDigits(day)}` : null,
    links: addresses,
  };
}

/** The rest may have been changed on another device since the page was opened. */
export function changesTo(before: Me, profile: UpdateMeRequest): UpdateMeRequest {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[field as keyof Me]);
  return Object.fromEntries(Object.entries(profile).filter(isChanged));
}

function asLink(typed: string): string {
  const link = typed.trim();
  return !link || /^https?:\/\//i.test(link) ? link : `https://${link}`;
}

function isWebLink(address: string): boolean {
  return /.\../.test(webLinkFrom(address)?.host ?? "");
}
