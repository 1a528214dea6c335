import { and, eq } from "drizzle-orm";
import { oneOf } from "../db/batches";
import { chatRights } from "../db/chatRights";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { allows } from "../model/conversations";
import type { SyncAccount } from "./account";
import { beforeAll, type PlanRow, type PlanSave, saveAgain, storedRow } from "./ownPlanEdits";
import { payAgain } from "./planCurrencies";

/** No service should go back further. */
export const FURTHEST_BACK_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * For chats that start afresh, since the service may have gone back to an older state. What this person has entered in
 * their plans, and the plans themselves, go there again where `write` finds them missing: else people owe what they have
 * paid. Nothing is ever said over what the service has. At worst, something stands there again that was deleted, and
 * everybody sees it and can delete it.
 */
export function keepLostPlans(
  db: AppDatabase,
  conversationIds: string[],
  { meId, now }: Pick<SyncAccount, "meId" | "now">,
  write: (tx: AppDatabase) => void,
) {
  if (conversationIds.length === 0) return write(db);
  db.transaction((tx) => {
    const known = tx.select().from(plans).where(oneOf(plans.conversationId, conversationIds)).all();
    const isMine = (table: typeof planExpenses | typeof planItems) =>
      and(eq(table.createdBy, meId), oneOf(table.conversationId, conversationIds));
    const paid = tx.select().from(planExpenses).where(isMine(planExpenses)).all();
    const noted = tx.select().from(planItems).where(isMine(planItems)).all();
    write(tx);

    const isLost = (save: PlanSave, row: PlanRow & { createdAt: number }) =>
      row.createdAt > now() - FURTHEST_BACK_MS && !storedRow(tx, save, row.id);
    const beforeAt = beforeAll(tx);
    for (const plan of known) {
      if (isLost("plan.save", plan) && mayPost(tx, plan.conversationId, meId)) {
        saveAgain(tx, "plan.save", plan, beforeAt);
      }
    }
    const planOf = ({ planId }: { planId: string }) =>
      known.find(({ id }) => id === planId && storedRow(tx, "plan.save", id));
    for (const expense of paid.filter((one) => isLost("expense.save", one))) {
      const plan = planOf(expense);
      if (plan) payAgain(tx, plan, expense, beforeAt);
    }
    for (const item of noted.filter((one) => isLost("checklist.save", one))) {
      if (planOf(item)) saveAgain(tx, "checklist.save", item, beforeAt);
    }
  });
}

/** All who follow a channel know its plans, and the service would take them from none. */
function mayPost(db: AppDatabase, conversationId: string, meId: string): boolean {
  const chat = getConversation(db, conversationId);
  return chat !== undefined && allows(chat.postMessages, chatRights(db, conversationId, meId).role);
}
