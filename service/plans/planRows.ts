import type { ChecklistItemView, ExpenseView, PlanView } from "../../src/model/plans";
import { type Membership, memberIn } from "../chats/membership";
import { requirePosting } from "../chats/rights";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";

/** A plan, for somebody who may change what is in it. The chat is told of each change. */
export function planFor(store: Store, planId: string, userId: string): Membership & { plan: PlanView } {
  const plan = storedPlan(store, planId);
  if (!plan) throw planGone();
  const membership = memberIn(store, plan.conversationId, userId);
  requirePosting(membership);
  return { ...membership, plan };
}

export function storedPlan(store: Store, id: string): PlanView | undefined {
  return parsed(store.first<{ record: string }>("select plan as record from plans where id = ?", id));
}

export function storedExpense(store: Store, id: string): ExpenseView | undefined {
  return parsed(store.first<{ record: string }>("select expense as record from expenses where id = ?", id));
}

export function storedItem(store: Store, id: string): ChecklistItemView | undefined {
  return parsed(store.first<{ record: string }>("select item as record from checklist where id = ?", id));
}

export function plansOf(store: Store, chatId: string): PlanView[] {
  return store
    .all<{ plan: string }>("select plan from plans where conversation_id = ? order by id", chatId)
    .map(({ plan }) => JSON.parse(plan));
}

export function planGone(): Failure {
  return new Failure("not_found", MESSAGES.planGone);
}

/** What somebody has written, with what others have made of the fields that it doesn't change. */
export function merged<Input extends { changes?: string[] }>(
  known: object | undefined,
  { changes, ...input }: Input,
): Omit<Input, "changes"> {
  if (!changes) return input;
  if (!known) throw planGone();
  const others = Object.entries(known).filter(([field]) => field in input && !changes.includes(field));
  return { ...input, ...Object.fromEntries(others) };
}

/** Phones choose the ids, so one may name a record of another chat. */
export function refuseMove(isElsewhere: boolean) {
  if (isElsewhere) throw new Failure("conflict", MESSAGES.notAllowed);
}

function parsed(row: { record: string } | undefined) {
  return row && JSON.parse(row.record);
}
