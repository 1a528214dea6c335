import { and, eq, not } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { planExpenses, planItems, plans } from "../../db/schema/places";
import { writeRows } from "../../db/writeRows";
import type { ConversationEvent } from "../../model/events";
import type { ChecklistItemView, PlansResponse, PlanView } from "../../model/plans";
import { msOr, msOrNull } from "../times";
import { dropOwnEdit, forgetOwnEdits, ownEdits, storedRow, storeTold, waitingFor } from "./ownPlanEdits";
import { deleteMoved, giveUpCurrency, keepCurrencies } from "./planCurrencies";
import { type PlanRow, type PlanSave, TABLES } from "./planRecords";

type PlanEvent = Extract<ConversationEvent, { type: `${"plan" | "expense" | "checklist"}.${string}` }>;

/** True when it has made another save necessary, which is queued then. */
export function applyPlanEvent(db: AppDatabase, event: PlanEvent, meId: string): boolean {
  const isMine = event.actorId === meId;
  switch (event.type) {
    case "plan.saved":
      return keepCurrencies(db, [event.plan.id], () => applyPlan(db, event.plan, isMine), meId);
    case "expense.saved":
      storeTold(db, "expense.save", event.expense.id, withTimes(event.expense), isMine);
      return giveUpCurrency(db, event.expense.planId);
    case "checklist.saved":
      storeTold(db, "checklist.save", event.item.id, itemRow(event.item), isMine);
      return false;
    case "plan.deleted":
      losePlan(db, event.planId);
      return false;
    case "expense.deleted": {
      const wasDeletedHere = waitingFor(db, event.expenseId)[0]?.written === null;
      storeTold(db, "expense.save", event.expenseId, null);
      return wasDeletedHere && !isMine && deleteMoved(db, event.expenseId);
    }
    case "checklist.deleted":
      storeTold(db, "checklist.save", event.itemId, null);
      return false;
  }
}

export function applyPlan(db: AppDatabase, plan: PlanView, mayAnswer = true) {
  storeTold(db, "plan.save", plan.id, withTimes(plan), mayAnswer);
}

/** With all that is in it. */
export function removePlan(db: AppDatabase, planId: string) {
  for (const table of [planExpenses, planItems]) {
    const gone = db.delete(table).where(eq(table.planId, planId)).returning({ id: table.id }).all();
    forgetOwnEdits(
      db,
      gone.map(({ id }) => id),
    );
  }
  dropOwnEdit(db, "plan.save", planId);
}

/** Everything that the service knows of a chat's plans. */
export function applyPlansResponse(
  db: AppDatabase,
  conversationId: string,
  answer: PlansResponse,
  meId: string,
) {
  db.transaction((tx) => {
    const planIds = answer.plans.map(({ id }) => id);
    const write = () => {
      replacePlans(tx, conversationId, answer.plans);
      replaceEntries(tx, "expense.save", conversationId, answer.expenses.map(withTimes));
      replaceEntries(tx, "checklist.save", conversationId, answer.items.map(itemRow));
    };
    keepCurrencies(tx, planIds, write, meId);
    for (const planId of new Set(answer.expenses.map((expense) => expense.planId)))
      giveUpCurrency(tx, planId);
  });
}

function replacePlans(db: AppDatabase, conversationId: string, list: PlanView[]) {
  const listed = new Set(list.map(({ id }) => id));
  const isOfChat = eq(plans.conversationId, conversationId);
  for (const { id } of db.select({ id: plans.id }).from(plans).where(isOfChat).all()) {
    if (!listed.has(id)) losePlan(db, id);
  }
  for (const plan of list) applyPlan(db, plan);
}

/** Unless it was written here anew, everything in it goes, too. */
function losePlan(db: AppDatabase, planId: string) {
  storeTold(db, "plan.save", planId, null);
  if (!storedRow(db, "plan.save", planId)) removePlan(db, planId);
}

function replaceEntries(db: AppDatabase, save: PlanSave, conversationId: string, list: PlanRow[]) {
  const table = TABLES[save];
  const told = new Map(list.map((row) => [row.id, row]));
  const own = ownEdits(db);
  for (const id of own) {
    const row = told.get(id) ?? null;
    if (row || storedRow(db, save, id)?.conversationId === conversationId) storeTold(db, save, id, row, true);
  }
  const stays = oneOf(table.id, [...own, ...told.keys()]);
  db.delete(table)
    .where(and(eq(table.conversationId, conversationId), not(stays)))
    .run();
  const others = list.filter(({ id }) => !own.has(id));
  writeRows<SQLiteTable>(db, table, others, { key: ["id"] });
}

function withTimes<Entry extends { createdAt: string; updatedAt: string }>(entry: Entry) {
  return { ...entry, createdAt: msOr(entry.createdAt), updatedAt: msOr(entry.updatedAt) };
}

function itemRow(item: ChecklistItemView) {
  return { ...withTimes(item), doneAt: msOrNull(item.doneAt) };
}
