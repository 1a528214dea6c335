import { and, eq } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { Transaction } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { type OutboxOp, outbox } from "../db/schema/queues";
import { uuidv7 } from "../model/ids";
import type { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../model/plans";
import {
  applyExpense,
  applyPlan,
  applyPlanItem,
  applyPlansResponse,
  PLAN_OPS,
  removePlan,
} from "./applyPlans";
import type { SyncContext } from "./dependencies";
import { enqueueOp } from "./enqueueOp";

/** The plans of a chat, with their shared expenses and checklists. */
export class PlanOps {
  /** The chats whose plans are here in full. Events keep them so. */
  private readonly loaded = new Set<string>();

  constructor(private readonly context: SyncContext) {}

  savePlan(plan: SavePlanInput) {
    const stored = this.context.db.select().from(plans).where(eq(plans.id, plan.id)).get();
    this.change(plan.conversationId, "plan.save", { ...plan }, (tx, now) => {
      applyPlan(tx, { ...plan, ...this.stamps(stored, now) });
    });
  }

  deletePlan(planId: string) {
    const plan = this.findPlan(planId);
    if (!plan) return;
    this.change(plan.conversationId, "plan.delete", { planId }, (tx) => removePlan(tx, planId));
  }

  saveExpense(expense: SaveExpenseInput) {
    const plan = this.findPlan(expense.planId);
    if (!plan) return;
    const { conversationId } = plan;
    const stored = this.context.db.select().from(planExpenses).where(eq(planExpenses.id, expense.id)).get();
    this.change(conversationId, "expense.save", { ...expense }, (tx, now) => {
      applyExpense(tx, { ...expense, conversationId, ...this.stamps(stored, now) });
    });
  }

  deleteExpense(expenseId: string) {
    const isExpense = eq(planExpenses.id, expenseId);
    const expense = this.context.db.select().from(planExpenses).where(isExpense).get();
    if (!expense) return;
    this.change(expense.conversationId, "expense.delete", { expenseId }, (tx) => {
      tx.delete(planExpenses).where(isExpense).run();
    });
  }

  saveChecklistItem(item: SaveChecklistItemInput) {
    const plan = this.findPlan(item.planId);
    if (!plan) return;
    const { conversationId } = plan;
    const { done, ...record } = item;
    const stored = this.context.db.select().from(planItems).where(eq(planItems.id, item.id)).get();
    this.change(conversationId, "checklist.save", { ...item }, (tx, now) => {
      // Who ticked it first stays named, whatever else is changed later.
      const doneBy = done ? (stored?.doneBy ?? this.context.meId) : null;
      const doneAt = done ? isoTime(stored?.doneAt ?? now) : null;
      applyPlanItem(tx, { ...record, conversationId, doneBy, doneAt, ...this.stamps(stored, now) });
    });
  }

  deleteChecklistItem(itemId: string) {
    const isItem = eq(planItems.id, itemId);
    const item = this.context.db.select().from(planItems).where(isItem).get();
    if (!item) return;
    this.change(item.conversationId, "checklist.delete", { itemId }, (tx) => {
      tx.delete(planItems).where(isItem).run();
    });
  }

  /** For who only shows a plan. A new phone hears of it before it has what is in it. */
  async completePlans(conversationId: string): Promise<void> {
    if (!this.loaded.has(conversationId)) await this.loadPlans(conversationId);
  }

  /** Events were missed that will not come again. */
  startAfresh(conversationId: string) {
    this.loaded.delete(conversationId);
    this.context.account.planChanges++;
  }

  /** Takes over what the service has. Never fails. */
  async loadPlans(conversationId: string): Promise<void> {
    const { db, account, fetchPlans, isStopped, log } = this.context;
    try {
      while (!isStopped()) {
        const waiting = this.waitingOps(conversationId);
        const changes = account.planChanges;
        const answer = await fetchPlans(conversationId);
        if (isStopped()) return;
        // Changes still waiting here are left alone. One that was delivered meanwhile may be missing in the answer.
        const stillWaiting = new Set(this.waitingOps(conversationId));
        if (changes === account.planChanges && waiting.every((id) => stillWaiting.has(id))) {
          applyPlansResponse(db, conversationId, answer);
          this.loaded.add(conversationId);
          return;
        }
      }
    } catch (error) {
      log("could not load plans", { conversationId, error });
    }
  }

  private findPlan(planId: string) {
    return this.context.db.select().from(plans).where(eq(plans.id, planId)).get();
  }

  private waitingOps(conversationId: string): string[] {
    const ops = this.context.db
      .select({ id: outbox.id })
      .from(outbox)
      .where(and(eq(outbox.conversationId, conversationId), oneOf(outbox.op, PLAN_OPS)))
      .all();
    return ops.map(({ id }) => id);
  }

  private change(
    conversationId: string,
    op: OutboxOp,
    payload: Record<string, unknown>,
    write: (tx: Transaction, now: number) => void,
  ) {
    const now = this.context.clock.now();
    this.context.db.transaction((tx) => {
      write(tx, now);
      enqueueOp(tx, { id: uuidv7(now), conversationId, op, payload, now });
    });
    this.context.account.planChanges++;
    void this.context.outbox.drain();
  }

  /** A record keeps who made it and when. */
  private stamps(stored: { createdBy: string | null; createdAt: number } | undefined, now: number) {
    return {
      createdBy: stored ? stored.createdBy : this.context.meId,
      createdAt: isoTime(stored?.createdAt ?? now),
      updatedAt: isoTime(now),
    };
  }
}

function isoTime(ms: number) {
  return new Date(ms).toISOString();
}
