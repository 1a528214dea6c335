import { and, eq, not } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { type OutboxOp, outbox } from "../db/schema/queues";
import { writeRows } from "../db/writeRows";
import type { ConversationEvent } from "../model/events";
import type { ChecklistItemView, ExpenseView, PlansResponse, PlanView } from "../model/plans";
import { msOr, msOrNull } from "./times";

export const PLAN_OPS: OutboxOp[] = [
  "plan.save",
  "plan.delete",
  "expense.save",
  "expense.delete",
  "checklist.save",
  "checklist.delete",
];

type PlanEvent = Extract<ConversationEvent, { type: `${"plan" | "expense" | "checklist"}.${string}` }>;

export function applyPlanEvent(db: AppDatabase, event: PlanEvent) {
  switch (event.type) {
    case "plan.saved":
      return applyPlan(db, event.plan);
    case "plan.deleted":
      return removePlan(db, event.planId);
    case "expense.saved":
      return applyExpense(db, event.expense);
    case "expense.deleted":
      return void db.delete(planExpenses).where(eq(planExpenses.id, event.expenseId)).run();
    case "checklist.saved":
      return applyPlanItem(db, event.item);
    case "checklist.deleted":
      return void db.delete(planItems).where(eq(planItems.id, event.itemId)).run();
  }
}

export function applyPlan(db: AppDatabase, plan: PlanView) {
  writeRows(db, plans, [withTimes(plan)], { key: ["id"] });
}

export function applyExpense(db: AppDatabase, expense: ExpenseView) {
  writeRows(db, planExpenses, [withTimes(expense)], { key: ["id"] });
}

export function applyPlanItem(db: AppDatabase, item: ChecklistItemView) {
  writeRows(db, planItems, [itemRow(item)], { key: ["id"] });
}

export function removePlan(db: AppDatabase, planId: string) {
  db.delete(planExpenses).where(eq(planExpenses.planId, planId)).run();
  db.delete(planItems).where(eq(planItems.planId, planId)).run();
  db.delete(plans).where(eq(plans.id, planId)).run();
}

/** The list has all plans that the service knows of in these chats. */
export function replacePlans(db: AppDatabase, conversationIds: string[], list: PlanView[]) {
  const waiting = waitingEntries(db);
  const stays = oneOf(plans.id, [...waiting, ...list.map(({ id }) => id)]);
  const gone = db
    .select({ id: plans.id })
    .from(plans)
    .where(and(oneOf(plans.conversationId, conversationIds), not(stays)))
    .all();
  for (const { id } of gone) removePlan(db, id);
  writeRows(db, plans, list.filter(isNone(waiting)).map(withTimes), { key: ["id"] });
}

/** Everything that the service knows of a chat's plans. */
export function applyPlansResponse(db: AppDatabase, conversationId: string, answer: PlansResponse) {
  db.transaction((tx) => {
    replacePlans(tx, [conversationId], answer.plans);

    const waiting = waitingEntries(tx);
    for (const table of [planExpenses, planItems]) {
      tx.delete(table)
        .where(and(eq(table.conversationId, conversationId), not(oneOf(table.id, [...waiting]))))
        .run();
    }
    const expenses = answer.expenses.filter(isNone(waiting)).map(withTimes);
    writeRows(tx, planExpenses, expenses, { key: ["id"] });
    writeRows(tx, planItems, answer.items.filter(isNone(waiting)).map(itemRow), { key: ["id"] });
  });
}

/**
 * The plans, expenses and items that were changed here and not delivered yet. The service's lists don't show these
 * changes, and would undo them.
 */
function waitingEntries(db: AppDatabase): Set<string> {
  const changes = db.select({ payload: outbox.payload }).from(outbox).where(oneOf(outbox.op, PLAN_OPS)).all();
  return new Set(
    changes.map(({ payload }) => String(payload.id ?? payload.planId ?? payload.expenseId ?? payload.itemId)),
  );
}

function isNone(ids: Set<string>) {
  return ({ id }: { id: string }) => !ids.has(id);
}

function withTimes<Entry extends { createdAt: string; updatedAt: string }>(entry: Entry) {
  return { ...entry, createdAt: msOr(entry.createdAt), updatedAt: msOr(entry.updatedAt) };
}

function itemRow(item: ChecklistItemView) {
  return { ...withTimes(item), doneAt: msOrNull(item.doneAt) };
}
