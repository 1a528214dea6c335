import { eq } from "drizzle-orm";
import { chatRights } from "../../db/chatRights";
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { planExpenses, planItems, plans } from "../../db/schema/places";
import { allows } from "../../model/conversations";
import type { PlansResponse } from "../../model/plans";
import type { SyncAccount } from "../account";
import {
  beforeAll,
  ownEdits,
  type PlanRow,
  type PlanSave,
  saveAgain,
  storedRow,
  type TABLES,
} from "../ownPlanEdits";
import { payAgain } from "../planCurrencies";
import { msOr } from "../times";

type PlanTable = (typeof TABLES)[PlanSave];

/** No service should go back further. */
export const FURTHEST_BACK_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * For a chat that starts afresh, since the service may have gone back to an older state. What this person has entered in
 * its plans, and the plans themselves, go there again where `write` finds them missing: else people owe what they have
 * paid. Nothing is ever said over what the service has. What is older than something that it has kept was not lost but
 * deleted.
 */
export function keepLostPlans(
  db: AppDatabase,
  conversationId: string,
  { meId, now }: Pick<SyncAccount, "meId" | "now">,
  write: (tx: AppDatabase) => void,
  newestKeptAt: number,
) {
  db.transaction((tx) => {
    const isOfChat = (table: PlanTable) => eq(table.conversationId, conversationId);
    const known = tx.select().from(plans).where(isOfChat(plans)).all();
    const paid = tx.select().from(planExpenses).where(isOfChat(planExpenses)).all();
    const noted = tx.select().from(planItems).where(isOfChat(planItems)).all();
    const beforeAt = beforeAll(tx); // what `write` queues goes first: it may be the plan of what was paid
    write(tx);

    const since = Math.max(now() - FURTHEST_BACK_MS, newestKeptAt);
    const isLost = (save: PlanSave, { id, createdAt }: PlanRow) =>
      createdAt > since && !storedRow(tx, save, id);

    for (const plan of known) {
      if (isLost("plan.save", plan) && mayPost(tx, plan.conversationId, meId)) {
        saveAgain(tx, "plan.save", plan, beforeAt);
      }
    }
    const planOf = ({ planId }: { planId: string }) =>
      known.find(({ id }) => id === planId && storedRow(tx, "plan.save", id));
    for (const expense of paid) {
      const plan = planOf(expense);
      const isMine = expense.createdBy === meId;
      if (plan && isMine && isLost("expense.save", expense)) payAgain(tx, plan, expense, beforeAt);
    }
    for (const item of noted) {
      const isMine = item.createdBy === meId;
      if (planOf(item) && isMine && isLost("checklist.save", item)) {
        saveAgain(tx, "checklist.save", item, beforeAt);
      }
    }
  });
}

/** When the newest expense or item of a chat was made, of those that came from the service. */
export function newestTold(db: AppDatabase, conversationId: string): number {
  const waiting = ownEdits(db);
  const entries = [planExpenses, planItems].flatMap((table) => {
    const { id, createdAt } = table;
    return db.select({ id, createdAt }).from(table).where(eq(table.conversationId, conversationId)).all();
  });
  return Math.max(0, ...entries.filter(({ id }) => !waiting.has(id)).map(({ createdAt }) => createdAt));
}

/** Later ones may be what others have just told it again. They say nothing of what is older. */
export function newestKept({ expenses, items }: PlansResponse, knownUntil: number): number {
  const times = [...expenses, ...items].map(({ createdAt }) => msOr(createdAt));
  return Math.max(0, ...times.filter((at) => at <= knownUntil));
}

/** All who follow a channel know its plans, and the service would take them from none. */
function mayPost(db: AppDatabase, conversationId: string, meId: string): boolean {
  const chat = getConversation(db, conversationId);
  return chat !== undefined && allows(chat.postMessages, chatRights(db, conversationId, meId).role);
}
