import { and, eq, not } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase, Transaction } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { type OutboxOp, outbox } from "../db/schema/queues";
import { ApiError } from "../foundation/api";
import { isPermanentError } from "../foundation/transportError";
import { uuidv7 } from "../model/ids";
import type { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../model/plans";
import type { ConversationView } from "../model/views";
import {
  applyExpense,
  applyPlan,
  applyPlanItem,
  applyPlansResponse,
  PLAN_OPS,
  removeExpense,
  removePlan,
  removePlanItem,
  waitingEntries,
} from "./applyPlans";
import type { SyncContext } from "./dependencies";
import { enqueueOp } from "./enqueueOp";
import { keepLostPlans, newestKept } from "./lost/lostPlans";
import {
  arePlansOutdated,
  chatsWithOutdatedPlans,
  forgetOutdatedPlans,
  type KnownThen,
  knownThen,
  noteOutdatedPlans,
} from "./lost/outdatedPlans";
import { isBehind } from "./outboxChecks";
import { isUnchanged, noteOwnEdit, unseenEntries, withOthersChanges } from "./ownPlanEdits";
import { msOr } from "./times";

const MOST_TRIES = 5;
const PAUSE_MS = 1000;

/** The plans of a chat, with their shared expenses and checklists. */
export class PlanOps {
  /** The chats whose plans are here in full. Events keep them so. */
  private readonly loaded = new Set<string>();
  /** The chats whose plans have changed without a word, and are asked for just now. */
  private readonly outdated = new Set<string>();
  /** The chats of which more missed events are to come. */
  private readonly behind = new Set<string>();
  /** The chats whose plans somebody wants to see: their lists are not here yet. */
  private readonly wanted = new Set<string>();
  /** What had not come back as the last "hello" was sent. With the chats. */
  private unseen = new Map<string, string>();
  /** The plans that the snapshot lacks. Unless it was deleted, the service has lost each. */
  private missing: { id: string; conversationId: string }[] = [];
  /** The last event of each chat that the snapshot knew of. What is written here since has later ones. */
  private ends = new Map<string, number>();

  constructor(
    private readonly context: SyncContext,
    private readonly isSynced: () => boolean,
  ) {}

  /** `seen`: the record as the person saw it when they began. What others have changed in it since stays. */
  savePlan(written: SavePlanInput, seen?: SavePlanInput) {
    const stored = this.context.db.select().from(plans).where(eq(plans.id, written.id)).get();
    const plan = withOthersChanges("plan.save", stored, seen, written);
    if (seen && isUnchanged("plan.save", stored, plan)) return;
    this.change(plan.conversationId, "plan.save", { ...plan }, (tx, now) => {
      noteOwnEdit(tx, "plan.save", plan.conversationId, plan);
      applyPlan(tx, { ...plan, ...this.stamps(stored, now) });
    });
  }

  deletePlan(planId: string) {
    const plan = this.findPlan(planId);
    if (!plan) return;
    this.change(plan.conversationId, "plan.delete", { planId }, (tx) => removePlan(tx, planId));
  }

  saveExpense(written: SaveExpenseInput, seen?: SaveExpenseInput) {
    const plan = this.findPlan(written.planId);
    if (!plan) return;
    const { conversationId } = plan;
    const stored = this.context.db.select().from(planExpenses).where(eq(planExpenses.id, written.id)).get();
    const expense = withOthersChanges("expense.save", stored, seen, written);
    if (seen && isUnchanged("expense.save", stored, expense)) return;
    this.change(conversationId, "expense.save", { ...expense }, (tx, now) => {
      noteOwnEdit(tx, "expense.save", conversationId, expense);
      applyExpense(tx, { ...expense, conversationId, ...this.stamps(stored, now) });
    });
  }

  deleteExpense(expenseId: string) {
    const isExpense = eq(planExpenses.id, expenseId);
    const expense = this.context.db.select().from(planExpenses).where(isExpense).get();
    if (!expense) return;
    this.change(expense.conversationId, "expense.delete", { expenseId }, (tx) =>
      removeExpense(tx, expenseId),
    );
  }

  saveChecklistItem(written: SaveChecklistItemInput, seen?: SaveChecklistItemInput) {
    const plan = this.findPlan(written.planId);
    if (!plan) return;
    const { conversationId } = plan;
    const stored = this.context.db.select().from(planItems).where(eq(planItems.id, written.id)).get();
    const item = withOthersChanges("checklist.save", stored, seen, written);
    if (seen && isUnchanged("checklist.save", stored, item)) return;
    const { done, ...record } = item;
    this.change(conversationId, "checklist.save", { ...item }, (tx, now) => {
      noteOwnEdit(tx, "checklist.save", conversationId, item);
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
    this.change(item.conversationId, "checklist.delete", { itemId }, (tx) => removePlanItem(tx, itemId));
  }

  /** For who only shows a plan. A new phone hears of it before it has what is in it. */
  async completePlans(conversationId: string): Promise<void> {
    if (!this.loaded.has(conversationId)) await this.loadPlans(conversationId);
  }

  /**
   * Whether a save can go out: it names the whole record, so this phone must know what others have made of it, and
   * whether they have deleted it.
   */
  maySave(conversationId: string): boolean {
    return !this.outdated.has(conversationId) && !this.behind.has(conversationId);
  }

  noteBehind(conversationId: string, isBehind: boolean) {
    if (isBehind) this.behind.add(conversationId);
    else if (this.behind.delete(conversationId)) {
      if (this.isSynced()) this.findLost();
      this.loadOutdated();
      this.context.outbox.releasePlans(conversationId);
    }
  }

  /** Before, nothing tells what a list lacks because it was deleted from what a restored service has lost. */
  private isCaughtUp(conversationId: string): boolean {
    return this.isSynced() && !this.behind.has(conversationId);
  }

  /** Events were missed that will not come again. */
  startAfresh(conversationId: string) {
    this.loaded.delete(conversationId);
    this.behind.delete(conversationId);
    this.missing = this.missing.filter((plan) => plan.conversationId !== conversationId);
    this.context.account.planChanges++;
    this.loadOutdated();
  }

  /** A "hello" goes out. All that was missed will follow, whatever was still to come on an earlier connection. */
  startCatchUp() {
    this.behind.clear();
    this.unseen = unseenEntries(this.context.db);
  }

  noteMissing(views: ConversationView[]) {
    this.ends = new Map(views.map(({ id, lastSeq }) => [id, lastSeq]));
    const isInViews = oneOf(
      plans.conversationId,
      views.map(({ id }) => id),
    );
    const listed = views.flatMap((view) => view.plans.map(({ id }) => id));
    const isMissing = not(oneOf(plans.id, [...listed, ...waitingEntries(this.context.db)]));
    const { id, conversationId } = plans;
    this.missing = this.context.db
      .select({ id, conversationId })
      .from(plans)
      .where(and(isInViews, isMissing))
      .all();
  }

  /** After all missed events: a service that went back may have gone on since, so that its numbers don't tell. */
  findLost() {
    const { db } = this.context;
    const stillUnseen = unseenEntries(db);
    const lost = [...this.unseen].filter(([id]) => stillUnseen.has(id)).map(([, chat]) => chat);
    const gone = this.missing
      .filter(({ id }) => this.findPlan(id))
      .map(({ conversationId }) => conversationId);
    // Elsewhere an event may still tell that it was deleted: on the next page, or on one for which there was no room.
    const isHere = (conversationId: string) => !isBehind(db, conversationId, this.ends.get(conversationId));
    for (const conversationId of new Set([...lost, ...gone].filter(isHere))) {
      // Where a fresh start has noted already what was known, that tells what others have deleted.
      const isNoted = arePlansOutdated(db, conversationId);
      noteOutdatedPlans(db, conversationId, !isNoted);
    }
    this.unseen = new Map([...this.unseen].filter(([, conversationId]) => !isHere(conversationId)));
    this.missing = this.missing.filter(({ conversationId }) => !isHere(conversationId));
  }

  /** Also what an earlier connection, or an earlier run of the app, didn't get to. */
  loadOutdated() {
    const { db, log, outbox: queue, isStopped } = this.context;
    for (const conversationId of new Set([...chatsWithOutdatedPlans(db), ...this.wanted])) {
      if (this.outdated.has(conversationId) || !this.isCaughtUp(conversationId)) continue;
      this.wanted.delete(conversationId);
      this.outdated.add(conversationId);
      this.refresh(conversationId)
        .then(() => {
          this.outdated.delete(conversationId);
          if (!isStopped()) queue.releasePlans(conversationId);
        })
        .catch((error) => log("could not release what waited for plans", error)); // it goes a little later
    }
  }

  /** Answers get lost, and a save that goes without one takes back what others have changed. */
  private async refresh(conversationId: string) {
    const { db, clock, isStopped } = this.context;
    for (let tries = 1; tries <= MOST_TRIES; tries++) {
      await this.loadPlans(conversationId);
      const isHere = !arePlansOutdated(db, conversationId) && !this.wanted.has(conversationId);
      if (isStopped() || !this.isCaughtUp(conversationId) || isHere) return;
      await new Promise<void>((resolve) => void clock.setTimeout(resolve, tries * PAUSE_MS));
    }
  }

  /** Takes over what the service has, as soon as all missed events are here. Never fails. */
  async loadPlans(conversationId: string): Promise<void> {
    const { db, account, outbox: queue, fetchPlans, isStopped, log } = this.context;
    try {
      while (!isStopped()) {
        if (!this.isCaughtUp(conversationId)) {
          this.wanted.add(conversationId);
          return;
        }
        const waiting = this.waitingOps(conversationId);
        const changes = account.planChanges;
        const answer = await fetchPlans(conversationId).catch((error) => {
          const isLeft = error instanceof ApiError && isPermanentError(error.code);
          if (isLeft) {
            forgetOutdatedPlans(db, conversationId);
            this.wanted.delete(conversationId);
          } else this.wanted.add(conversationId);
          throw error;
        });
        const known = knownThen(db, conversationId);
        const keptMessageAt = await this.keptMessageAt(conversationId, known?.message);
        if (isStopped()) return;
        // Changes still waiting here are left alone. One that was delivered meanwhile may be missing in the answer.
        const stillWaiting = new Set(this.waitingOps(conversationId));
        const isCurrent = changes === account.planChanges && this.isCaughtUp(conversationId);
        if (isCurrent && waiting.every((id) => stillWaiting.has(id))) {
          const write = (tx: AppDatabase) => applyPlansResponse(tx, conversationId, answer);
          if (known) {
            const keptAt = Math.max(keptMessageAt, newestKept(answer, known.newestEntryAt));
            keepLostPlans(db, conversationId, account, write, keptAt);
          } else write(db);
          this.loaded.add(conversationId);
          this.wanted.delete(conversationId);
          forgetOutdatedPlans(db, conversationId);
          void queue.drain();
          return;
        }
      }
    } catch (error) {
      log("could not load plans", { conversationId, error });
    }
  }

  /** Whether the service's state is at least as new as the newest message that this phone knew of. When that was sent. */
  private async keptMessageAt(conversationId: string, message: KnownThen["message"]): Promise<number> {
    if (!message) return 0;
    const page = await this.context.fetchHistory(conversationId, message.seq + 1, 1);
    // Sent again after it was lost, it has another time.
    const isKept = page.messages.some(
      ({ id, createdAt }) => id === message.id && msOr(createdAt) === message.at,
    );
    return isKept ? message.at : 0;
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
