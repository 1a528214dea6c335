/*
 * Tells where a plan stands in time and puts that into words, dates and a yes or no for the
 * banner. `planPhase` decides first, and `planWhen` and `inBanner` switch on its answer. Days are
 * ISO strings, compared as text.
 */
import { locale, t } from "../foundation/i18n";
import { addDays, daysBetween, isoDay, localDate } from "../foundation/rules/days";

interface PlanDays {
  startsOn: string | null;
  /** Null for a plan of one day. */
  endsOn: string | null;
}

export type PlanPhase = "ongoing" | "upcoming" | "undated" | "ended";

const BANNER_DAYS_AHEAD = 60;
const BANNER_DAYS_AFTER = 2;
/**
 * Undated plans have no day to measure from, so their limit is an age in milliseconds since
 * creation.
 */
const UNDATED_BANNER_MS = 14 * 86_400_000;

export function planPhase(plan: PlanDays, today = isoDay()): PlanPhase {
  const start = plan.startsOn;
  const end = lastDay(plan);
  if (!start || !end) return "undated";
  // The first and last day both belong to "ongoing". This test precedes the one for the end, so a
  // plan with its days reversed is upcoming until its first day.
  if (today < start) return "upcoming";
  return today > end ? "ended" : "ongoing";
}

/** Where the plan stands in time, in a few words. */
export function planWhen(plan: PlanDays, today = isoDay()): string {
  // The fallbacks only satisfy the types: the phases that use these values have both days.
  const start = plan.startsOn ?? today;
  const end = lastDay(plan) ?? today;
  switch (planPhase(plan, today)) {
    case "undated":
      return t("no dates yet");
    case "upcoming": {
      const days = daysBetween(today, start);
      return days === 1 ? t("tomorrow") : t("in {days} days", { days });
    }
    case "ended": {
      const ago = daysBetween(end, today);
      return ago === 1 ? t("ended yesterday") : t("ended {ago} days ago", { ago });
    }
    case "ongoing": {
      // Both ends count: June 10 to 12 is 2 days apart, so 3 long, and on the 12th it is day 3.
      const length = daysBetween(start, end) + 1;
      return length === 1
        ? t("today")
        : t("Day {value} of {length}", { value: daysBetween(start, today) + 1, length });
    }
  }
}

/** "Oct 3 – 5": as short as the language allows, with the year only when it is another one. */
export function planDates({ startsOn, endsOn }: PlanDays, today = isoDay()): string {
  if (!startsOn) return "";
  const end = endsOn || startsOn;
  // Goes by the last day: December 30 to January 2 seen in 2025 ends in "2026".
  const year = end.slice(0, 4) === today.slice(0, 4) ? undefined : "numeric";
  const shortEnd = shortDate(end, year);
  if (end === startsOn) return shortEnd;
  const isOneMonth = startsOn.slice(0, 7) === end.slice(0, 7);
  if (!isOneMonth) return `${shortDate(startsOn)} – ${shortEnd}`;
  // With the day first, the month and year of the end serve for both: "3 – 5 oct".
  if (!isMonthFirst()) return `${dayNumber(startsOn)} – ${shortEnd}`;
  // With the month first, the end shrinks to its day, so the year has to be added by hand.
  return `${shortDate(startsOn)} – ${dayNumber(end)}${year ? `, ${end.slice(0, 4)}` : ""}`;
}

/** Whether the chat may show the plan above its messages. */
export function inBanner(
  plan: PlanDays & { createdAt: number },
  today = isoDay(),
  now = Date.now(),
): boolean {
  switch (planPhase(plan, today)) {
    case "ongoing":
      return true;
    case "upcoming":
      return (plan.startsOn ?? "") <= addDays(today, BANNER_DAYS_AHEAD);
    case "ended":
      return (lastDay(plan) ?? "") >= addDays(today, -BANNER_DAYS_AFTER);
    case "undated":
      // Strictly less, so the plan goes at the very moment the 14 days are full.
      return now - plan.createdAt < UNDATED_BANNER_MS;
  }
}

function lastDay({ startsOn, endsOn }: PlanDays): string | null {
  return endsOn ?? startsOn;
}

function shortDate(day: string, year?: "numeric"): string {
  return localDate(day).toLocaleDateString(locale(), { day: "numeric", month: "short", year });
}

function dayNumber(day: string): string {
  // "2025-10-03" gives "03", and the number drops the zero.
  return String(Number(day.slice(8)));
}

/** Languages differ in the order of day and month, and only a formatted date tells. */
function isMonthFirst(): boolean {
  // "Oct 3" has the 3 further in, "3 oct" at place 0.
  return shortDate("2000-10-03").indexOf("3") > 0;
}
