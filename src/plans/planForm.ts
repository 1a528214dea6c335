/*
 * Turns a stored plan, or none, into the values of a form, and the form back into the input for
 * saving. Days are ISO strings such as 2025-06-10, so plain comparison puts them in order. A
 * changed first day goes through `withStart`, which returns a new form.
 */
import { addDays, isoDay } from "../foundation/rules/days";
import { LIMITS } from "../model/limits";
import type { SavePlanInput } from "../model/plans";
import { PLAN_COVERS } from "../ui/art";
import { COMMON_CURRENCIES, defaultCurrency } from "./amounts";
import { PLAN_EMOJIS } from "./planChoices";
import type { Plan } from "./planQueries";

export interface PlanForm {
  title: string;
  emoji: string;
  cover: string;
  /** The days stay in the form while it has none. */
  hasDates: boolean;
  startsOn: string;
  /** Never before the first day. */
  endsOn: string;
  currency: string;
}

/**
 * Both count from today: on 2025-06-10 a new plan is offered from the 17th to the 19th.
 */
const DAYS_AHEAD = 7;
const LAST_DAY_AHEAD = 9;

export function planForm(plan: Plan | undefined, today = isoDay()): PlanForm {
  const startsOn = plan?.startsOn ?? addDays(today, DAYS_AHEAD);
  // A plan of one day may have no last one.
  const endsOn = plan?.endsOn ?? plan?.startsOn ?? addDays(today, LAST_DAY_AHEAD);
  const form = {
    title: plan?.title ?? "",
    emoji: plan?.emoji ?? PLAN_EMOJIS[0],
    cover: plan?.cover ?? PLAN_COVERS[0].id,
    hasDates: plan ? plan.startsOn !== null : true,
    ...{ startsOn, endsOn },
    currency: plan?.currency ?? defaultCurrency(),
  };
  // A stored last day may lie before the first, so the same rule is applied to the opening values.
  return withStart(form, startsOn);
}

export function withStart(form: PlanForm, startsOn: string): PlanForm {
  // With an end on the 12th, a start on the 14th moves the end to the 14th; an earlier start
  // leaves it.
  return { ...form, startsOn, endsOn: form.endsOn < startsOn ? startsOn : form.endsOn };
}

export function offeredCurrencies(current: string): string[] {
  // A plan's own currency stays on offer, in front, even if it is not a common one.
  return COMMON_CURRENCIES.includes(current) ? COMMON_CURRENCIES : [current, ...COMMON_CURRENCIES];
}

/** Null while something is missing. */
export function planFrom(
  { title, hasDates, startsOn, endsOn, ...rest }: PlanForm,
  { id, conversationId }: { id: string; conversationId: string },
): SavePlanInput | null {
  // The cut can fall just after a space, hence the second trim.
  const trimmed = title.trim().slice(0, LIMITS.MAX_PLAN_TITLE_CHARS).trimEnd();
  if (!trimmed || !conversationId) return null;
  const days = hasDates ? { startsOn, endsOn } : { startsOn: null, endsOn: null };
  return { id, conversationId, title: trimmed, ...rest, ...days };
}
