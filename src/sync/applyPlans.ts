import { and, eq, not, sql } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { type OutboxOp, outbox } from "../db/schema/queues";
import { writeRows } from "../db/writeRows";
import type { ConversationEvent } from "../model/events";
import type { ChecklistItemView, ExpenseView, PlansResponse, PlanView } from "../model/plans";
import {
  forgetOwnEdits,
  giveUpDeleted,
  giveUpOwnEdit,
  ownEdits,
  type PlanRow,
  type PlanSave,
  settleOwnEdit,
  withOwnEdit,
} from "./ownPlanEdits";
import { deleteMoved, giveUpCurrency, keepCurrencies } from "./planCurrencies";
import { msOr, msOrNull } from "./times";

export const PLAN_OPS: OutboxOp[] = [
  "plan.save",
  "plan.delete",
  "expense.save",
  "expense.delete",
  "checklist.save",
  "checklist.delete",
];

const BY_ID = { key: ["id" as const] };
/** What is stored as paid was meant in the stored currency. Events, or the whole list, tell what became of both. */
const BESIDE_EXPENSES = {
  ...BY_ID,
  merge: {
    currency: `iif(exists (select 1 from plan_expenses where plan_id = plans.id), plans.currency, excluded.currency)`,
  },
};

type PlanEvent = Extract<ConversationEvent, { type: `${"plan" | "expense" | "checklist"}.${string}` }>;

/** True when it has made another save necessary, which is queued then. */
export function applyPlanEvent(db: AppDatabase, event: PlanEvent, meId: string): boolean {
  const by = event.actorId === meId ? "me" : event.actorId;
  switch (event.type) {
    case "plan.saved": {
      const write = () =>
        writeRows(db, plans, [withOwnEdit(db, "plan.save", withTimes(event.plan), by)], BY_ID);
      const hasMoved = keepCurrencies(db, [event.plan.id], write, meId);
      return settleOwnEdit(db, "plan.save", event.plan.id) || hasMoved;
    }
    case "expense.saved": {
      const hasMoved = giveUpCurrency(db, event.expense.planId);
      // Shown again for a moment, it could be corrected here, and that would bring it back.
      if (isBeingDeleted(db, event.expense.id)) return hasMoved;
      writeRows(db, planExpenses, [withOwnEdit(db, "expense.save", withTimes(event.expense), by)], BY_ID);
      return settleOwnEdit(db, "expense.save", event.expense.id) || hasMoved;
    }
    case "checklist.saved":
      writeRows(db, planItems, [withOwnEdit(db, "checklist.save", itemRow(event.item), by)], BY_ID);
      return settleOwnEdit(db, "checklist.save", event.item.id);
    case "plan.deleted":
      giveUpOwnEdit(db, event.planId);
      removePlan(db, event.planId);
      return false;
    case "expense.deleted": {
      giveUpOwnEdit(db, event.expenseId);
      const wasDeletedHere = giveUpDeletion(db, event.expenseId);
      removeExpense(db, event.expenseId);
      return wasDeletedHere && by !== "me" && deleteMoved(db, event.expenseId);
    }
    case "checklist.deleted":
      giveUpOwnEdit(db, event.itemId);
      removePlanItem(db, event.itemId);
      return false;
  }
}

function isBeingDeleted(db: AppDatabase, expenseId: string): boolean {
  const isDeletion = and(
    eq(outbox.op, "expense.delete"),
    sql`${outbox.payload} ->> '$.expenseId' = ${expenseId}`,
  );
  return db.select({ id: outbox.id }).from(outbox).where(isDeletion).get() !== undefined;
}

/** It has nothing left to do. Later it would take away the same payment, written down anew by somebody since. */
function giveUpDeletion(db: AppDatabase, expenseId: string): boolean {
  const isOfExpense = sql`${expenseId} in (${outbox.payload} ->> '$.expenseId', ${outbox.payload} ->> '$.id')`;
  const first = db.select().from(outbox).where(isOfExpense).orderBy(outbox.createdAt, sql`rowid`).get();
  // After a save that still waits, it is needed.
  if (first?.op !== "expense.delete") return false;
  db.delete(outbox).where(eq(outbox.id, first.id)).run();
  return true;
}

export function applyPlan(db: AppDatabase, plan: PlanView) {
  writeRows(db, plans, [withTimes(plan)], BY_ID);
}

export function applyExpense(db: AppDatabase, expense: ExpenseView) {
  writeRows(db, planExpenses, [withTimes(expense)], BY_ID);
}

export function applyPlanItem(db: AppDatabase, item: ChecklistItemView) {
  writeRows(db, planItems, [itemRow(item)], BY_ID);
}

export function removeExpense(db: AppDatabase, id: string) {
  forgetOwnEdits(db, [id]);
  db.delete(planExpenses).where(eq(planExpenses.id, id)).run();
}

export function removePlanItem(db: AppDatabase, id: string) {
  forgetOwnEdits(db, [id]);
  db.delete(planItems).where(eq(planItems.id, id)).run();
}

export function removePlan(db: AppDatabase, planId: string) {
  for (const table of [planExpenses, planItems]) {
    const entries = db.select({ id: table.id }).from(table).where(eq(table.planId, planId)).all();
    forgetOwnEdits(db, [planId, ...entries.map(({ id }) => id)]);
  }
  db.delete(planExpenses).where(eq(planExpenses.planId, planId)).run();
  db.delete(planItems).where(eq(planItems.planId, planId)).run();
  db.delete(plans).where(eq(plans.id, planId)).run();
}

/** The list has all plans that the service knows of in the chat. */
export function replacePlans(db: AppDatabase, conversationId: string, list: PlanView[]) {
  const stays = oneOf(plans.id, [...waitingEntries(db), ...list.map(({ id }) => id)]);
  const gone = db
    .select({ id: plans.id })
    .from(plans)
    .where(and(eq(plans.conversationId, conversationId), not(stays)))
    .all();
  for (const { id } of gone) removePlan(db, id);
  writePlans(db, list, BY_ID);
}

/**
 * As chats are told of. A service that went back may lack some of their plans, and much was paid in those: that one was
 * deleted is told by its event, or by the chat's own list.
 */
export function applyPlans(db: AppDatabase, list: PlanView[]) {
  writePlans(db, list, BESIDE_EXPENSES);
}

function writePlans(db: AppDatabase, list: PlanView[], conflict: typeof BY_ID | typeof BESIDE_EXPENSES) {
  writeRows(db, plans, withOwnEdits(db, "plan.save", list.map(withTimes), waitingEntries(db)), conflict);
}

/** Everything that the service knows of a chat's plans. */
export function applyPlansResponse(db: AppDatabase, conversationId: string, answer: PlansResponse) {
  db.transaction((tx) => {
    giveUpDeleted(tx, conversationId, [...answer.plans, ...answer.expenses, ...answer.items]);
    const planIds = answer.plans.map(({ id }) => id);
    keepCurrencies(tx, planIds, () => replacePlans(tx, conversationId, answer.plans));

    const waiting = waitingEntries(tx);
    for (const table of [planExpenses, planItems]) {
      tx.delete(table)
        .where(and(eq(table.conversationId, conversationId), not(oneOf(table.id, [...waiting]))))
        .run();
    }
    const [expenses, items] = [answer.expenses.map(withTimes), answer.items.map(itemRow)];
    for (const planId of new Set(expenses.map((expense) => expense.planId))) giveUpCurrency(tx, planId);
    writeRows(tx, planExpenses, withOwnEdits(tx, "expense.save", expenses, waiting), BY_ID);
    writeRows(tx, planItems, withOwnEdits(tx, "checklist.save", items, waiting), BY_ID);
  });
}

/** The plans, expenses and items that were changed here and not delivered yet. */
export function waitingEntries(db: AppDatabase): Set<string> {
  const changes = db.select({ payload: outbox.payload }).from(outbox).where(oneOf(outbox.op, PLAN_OPS)).all();
  return new Set(
    changes.map(({ payload }) => String(payload.id ?? payload.planId ?? payload.expenseId ?? payload.itemId)),
  );
}

/** The service's list doesn't show what waits here, and would undo it. */
function withOwnEdits<Row extends PlanRow>(
  db: AppDatabase,
  save: PlanSave,
  listed: Row[],
  waiting: ReadonlySet<string>,
): Row[] {
  const edited = ownEdits(db);
  forgetOwnEdits(
    db,
    listed.map(({ id }) => id).filter((id) => edited.has(id) && !waiting.has(id)),
  );
  return listed.flatMap((row) => {
    if (!waiting.has(row.id)) return row;
    return edited.has(row.id) ? withOwnEdit(db, save, row, null) : [];
  });
}

function withTimes<Entry extends { createdAt: string; updatedAt: string }>(entry: Entry) {
  return { ...entry, createdAt: msOr(entry.createdAt), updatedAt: msOr(entry.updatedAt) };
}

function itemRow(item: ChecklistItemView) {
  return { ...withTimes(item), doneAt: msOrNull(item.doneAt) };
}
