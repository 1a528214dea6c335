import { t, tn } from "../../foundation/i18n";
import type { InviteView } from "../../model/account";

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;

export interface InviteStatus {
  text: string;
  state: "used" | "open" | "over";
}

/** `nameOf` answers null for people that this phone does not know. */
export function inviteStatus(
  { usedBy, revokedAt, expiresAt }: InviteView,
  nameOf: (userId: string) => string | null,
  now: number,
): InviteStatus {
  if (usedBy)
    return { state: "used", text: t("Joined · {value}", { value: nameOf(usedBy) ?? t("someone") }) };
  if (revokedAt) return { state: "over", text: t("Revoked") };
  if (!expiresAt) return { state: "open", text: t("Unused") };
  const left = Date.parse(expiresAt) - now;
  if (left <= 0) return { state: "over", text: t("Expired") };
  return { state: "open", text: timeLeftText(left) };
}

function timeLeftText(left: number) {
  if (left >= DAY_MS) {
    return tn(Math.round(left / DAY_MS), "Unused · 1 day left", "Unused · {count} days left");
  }
  const hours = Math.max(1, Math.round(left / HOUR_MS));
  return tn(hours, "Unused · 1 hour left", "Unused · {count} hours left");
}
