/*
 * Changes plans, expenses and checklist items in the local database first and queues the same
 * change in the outbox. A save is merged field by field with the row as it is stored now; `change`
 * then writes the row and the outbox entry together and sets the outbox going. Deletions end in
 * the same step. Expenses and items carry only a plan id, so their chat is found through the
 * stored plan.
 */
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import type { Transaction } from "../../db/handle";
import type { OutboxOp } from "../../db/schema/queues";
import { writeRows } from "../../db/writeRows";
import { uuidv7 } from "../../model/ids";
import type { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../../model/plans";
import type { SyncContext } from "../dependencies";
import { enqueueOp } from "../enqueueOp";
import { removePlan } from "./applyPlans";
import { dropOwnEdit, noteOwnEdit, storedRow } from "./ownPlanEdits";
import {
  changedFields,
  columnsOf,
  type PlanRecord,
  type PlanSave,
  recordOf,
  TABLES,
  withFields,
} from "./planRecords";

/** What people do with the plans of a chat, with their shared expenses and checklists. */
export class PlanOps {
  constructor(private readonly context: SyncContext) {}

  savePlan(written: SavePlanInput, seen?: SavePlanInput) {
    this.save("plan.save", written.conversationId, written, seen);
  }

  deletePlan(planId: string) {
    this.delete("plan.save", planId, "plan.delete", { planId });
  }

  saveExpense(written: SaveExpenseInput, seen?: SaveExpenseInput) {
    this.save("expense.save", this.chatOf(written), written, seen);
  }

  deleteExpense(expenseId: string) {
    this.delete("expense.save", expenseId, "expense.delete", { expenseId });
  }

  saveChecklistItem(written: SaveChecklistItemInput, seen?: SaveChecklistItemInput) {
    this.save("checklist.save", this.chatOf(written), written, seen);
  }

  deleteChecklistItem(itemId: string) {
    this.delete("checklist.save", itemId, "checklist.delete", { itemId });
  }

  private chatOf({ planId }: { planId: string }): string | undefined {
    // Undefined if the plan isn't stored here; `save` then returns without writing or queuing
    // anything.
    return storedRow(this.context.db, "plan.save", planId)?.conversationId;
  }

  /** `seen`: the record as the person saw it when they began. What others have changed in it since stays. */
  private save(save: PlanSave, conversationId: string | undefined, written: PlanRecord, seen?: PlanRecord) {
    const { db, meId, clock } = this.context;
    const stored = storedRow(db, save, written.id);
    const latest = stored && recordOf(save, stored);
    // Without `seen`, whatever differs from the latest row counts as this person's change.
    // Undefined stands for a new record.
    const changes = latest ? changedFields(seen ?? latest, written) : undefined;
    // If `seen` and `written` differ only in `endsOn`, `startsOn` comes along from `written` too,
    // and the other fields stay as in `latest`.
    const record = latest && changes ? withFields(latest, written, changes) : written;
    if (!conversationId || (latest && changedFields(latest, record).length === 0)) return;

    const now = clock.now();
    const ids = { id: written.id, conversationId };
    // The order counts: `stored` overrides the first two, so an edit keeps the first maker and
    // time, while `updatedAt` comes last and is new.
    const made = { createdBy: meId, createdAt: now, ...stored, ...ids, updatedAt: now };
    // An item that was already ticked keeps its person and time, a newly ticked one gets `meId`
    // and `now`, and an unticked one gets null for both.
    const row = { ...made, ...columnsOf(record, stored, { ...made, doneBy: meId, doneAt: now }) };
    this.change(conversationId, save, { ...record, changes }, (tx) => {
      noteOwnEdit(tx, conversationId, written.id, stored);
      writeRows<SQLiteTable>(tx, TABLES[save], [row], { key: ["id"] });
    });
  }

  private delete(save: PlanSave, id: string, op: OutboxOp, payload: Record<string, unknown>) {
    const stored = storedRow(this.context.db, save, id);
    if (!stored) return;
    this.change(stored.conversationId, op, payload, (tx) =>
      save === "plan.save" ? removePlan(tx, id) : dropOwnEdit(tx, save, id),
    );
  }

  private change(
    conversationId: string,
    op: OutboxOp,
    payload: Record<string, unknown>,
    write: (tx: Transaction) => void,
  ) {
    const { db, account, outbox, clock } = this.context;
    const now = clock.now();
    // If either step throws, both are undone, so no row changes without its queued operation.
    db.transaction((tx) => {
      write(tx);
      enqueueOp(tx, { id: uuidv7(now), conversationId, op, payload, now });
    });
    // After the commit, so that a write that failed isn't counted.
    account.planChanges++;
    void outbox.drain();
  }
}
