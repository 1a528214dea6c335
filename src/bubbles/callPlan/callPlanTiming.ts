/*
 * Turns a planned time and the current time, both in milliseconds, into a phase and a line of
 * text. The text asks for the phase first, so the two agree on when a call is over.
 */
import { t, tn } from "../../foundation/i18n";

const MINUTE_MS = 60_000;
const STARTING_SOON_MS = 15 * MINUTE_MS;
const CALL_PLAN_OVER_MS = 4 * 60 * MINUTE_MS;

export function callPlanPhase(at: number, now: number): "upcoming" | "soon" | "now" | "over" {
  if (now < at - STARTING_SOON_MS) return "upcoming";
  if (now < at) return "soon";
  return now < at + CALL_PLAN_OVER_MS ? "now" : "over";
}

/** How far off the call is, or how long it has been going. Empty when its time is none. */
export function callPlanStatus(at: number, now: number): string {
  // Must come first: NaN would fall through the phase's comparisons to "over" and claim that the
  // time has passed.
  if (Number.isNaN(at)) return "";
  if (callPlanPhase(at, now) === "over") return t("Its time has passed · the link still works");
  // Holds on both sides of the moment, up to a minute before and after.
  if (Math.abs(at - now) < MINUTE_MS) return t("Starting now");
  const value = spanText(Math.abs(at - now));
  return at > now ? t("Starts in {value}", { value }) : t("Started {value} ago", { value });
}

function spanText(ms: number): string {
  // Rounding comes before the split into hours, so 59 min 40 s becomes "1 h" and not "60 min".
  const minutes = Math.max(1, Math.round(ms / MINUTE_MS));
  if (minutes < 60) return t("{minutes} min", { minutes });
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return tn(Math.floor(hours / 24), "1 day", "{count} days");
  const rest = minutes % 60;
  return rest > 0 ? t("{hours} h {rest} min", { hours, rest }) : t("{hours} h", { hours });
}
