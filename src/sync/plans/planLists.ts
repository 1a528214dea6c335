import { sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { forgetNotes, note, noted } from "../../db/notes";
import { plans } from "../../db/schema/places";
import { outbox } from "../../db/schema/queues";
import { ApiError } from "../../foundation/api";
import { isPermanentError } from "../../foundation/transportError";
import type { ConversationView } from "../../model/views";
import type { Timer } from "../clock";
import type { SyncContext } from "../dependencies";
import { isBehind } from "../outgoing/outboxChecks";
import { waitAfter } from "../outgoing/outboxOrder";
import { applyPlan, applyPlansResponse } from "./applyPlans";
import { type KnownThen, keepLostPlans, knownPlans, newestKeptAt } from "./lostPlans";
import { ownEdits } from "./ownPlanEdits";
import { PLAN_OPS } from "./planRecords";

// Events tell whatever changes in the plans of a chat. What was in them before this phone heard its first event, or when
// it has missed some for good, comes as a list. A note in the database stands for each list that is missing, since the
// app may end before it is here.

const KEY = "outdatedPlans:";

/**
 * As chats are told of. What has changed in a plan that is here comes as an event. So does that it was deleted: without
 * one, a service that went back has lost it, with all that was paid there.
 */
export function applyPlansOfViews(db: AppDatabase, views: ConversationView[]) {
  const stored = db.select({ id: plans.id, conversationId: plans.conversationId }).from(plans).all();
  const own = ownEdits(db);
  const known = new Set([...stored.map(({ id }) => id), ...own]);
  for (const { id: conversationId, plans: told } of views) {
    const news = told.filter(({ id }) => !known.has(id));
    for (const plan of news) applyPlan(db, plan);
    const before = stored.filter((plan) => plan.conversationId === conversationId);
    const isTold = ({ id }: { id: string }) => own.has(id) || told.some((plan) => plan.id === id);
    // Where events are still to come, they bring all that is in new plans.
    const isComplete = before.every(isTold) && (news.length === 0 || isBehind(db, conversationId));
    if (!isComplete) {
      missPlanList(db, conversationId, before.length > 0 ? knownPlans(db, conversationId) : null);
    }
  }
}

/** `known`: what this phone had of the plans before. Null where that was nothing. */
export function missPlanList(db: AppDatabase, conversationId: string, known: KnownThen | null) {
  db.run(sql`
    insert or ignore into kv (key, value)
    select distinct ${KEY + conversationId}, ${JSON.stringify(known)} from plans where conversation_id = ${conversationId}`);
}

/** False until a chat's first list: nobody can say who owes what. */
export function isFirstPlanListHere(db: AppDatabase, conversationId: string): boolean {
  return knownThen(db, conversationId) !== null;
}

/** Null while the first list is missing, false once that was refused. Undefined where no list is missing. */
function knownThen(db: AppDatabase, conversationId: string): KnownThen | false | null | undefined {
  const note = noted(db, KEY + conversationId);
  if (note === null) return undefined;
  const known = JSON.parse(note);
  return typeof known === "number" ? { newestEntryAt: known } : known; // as earlier versions noted it
}

/** Without those that this person has left: nobody tells them any more what is in their plans. */
export function chatsMissingPlanLists(db: AppDatabase): string[] {
  const rows = db.all<{ id: string }>(
    sql`select id from conversations join kv on key = ${KEY} || id where not "left"`,
  );
  return rows.map(({ id }) => id);
}

export class PlanLists {
  /** The chats whose plans somebody wants to see as they are now. */
  private readonly wanted = new Set<string>();
  /** Those that are asked for on this connection. */
  private readonly asked = new Set<string>();
  private tries = 0;
  private timer: Timer | null = null;

  constructor(
    private readonly context: SyncContext,
    private readonly isSynced: () => boolean,
  ) {}

  startCatchUp() {
    this.asked.clear();
    this.tries = 0;
  }

  loadMissing() {
    if (!this.isSynced()) return;
    for (const id of new Set([...chatsMissingPlanLists(this.context.db), ...this.wanted])) {
      if (!this.asked.has(id)) void this.load(id);
    }
  }

  /** Takes over what the service has, if need be later. Never fails. */
  async load(conversationId: string): Promise<void> {
    const { db, clock, isStopped, log } = this.context;
    this.wanted.add(conversationId);
    this.asked.add(conversationId);
    try {
      const isDone = await this.replace(conversationId).catch((error) => {
        const isRefused = error instanceof ApiError && isPermanentError(error.code);
        if (isStopped() || !isRefused) throw error;
        // Whoever was taken out of the chat needs the list once they are back. Until then, all that will come is here.
        if (!isFirstPlanListHere(db, conversationId)) note(db, KEY + conversationId, "false");
        return true;
      });
      if (isDone) this.wanted.delete(conversationId);
    } catch (error) {
      log("could not load plans", { conversationId, error });
    }
    this.asked.delete(conversationId);
    if (!this.wanted.has(conversationId) || this.timer || !this.isSynced()) return;
    this.timer = clock.setTimeout(
      () => {
        this.timer = null;
        this.loadMissing();
      },
      waitAfter(++this.tries, clock),
    );
  }

  /** False while missed events are still to come: they tell what was deleted from what a restored service has lost. */
  private async replace(conversationId: string): Promise<boolean> {
    const { db, account, outbox: queue, fetchPlans, fetchHistory } = this.context;
    while (this.isCaughtUp(conversationId)) {
      const state = this.state();
      const answer = await fetchPlans(conversationId);
      const known = knownThen(db, conversationId);
      const keptAt = known ? await newestKeptAt(conversationId, known, answer, fetchHistory) : 0;
      if (!this.isCaughtUp(conversationId) || state !== this.state()) continue;
      db.transaction((tx) => {
        const write = (inside: AppDatabase) =>
          applyPlansResponse(inside, conversationId, answer, account.meId);
        if (known) keepLostPlans(tx, conversationId, account, write, keptAt);
        else write(tx);
        forgetNotes(tx, KEY + conversationId);
      });
      void queue.drain();
      return true;
    }
    return false;
  }

  private isCaughtUp(conversationId: string): boolean {
    const { db, isStopped } = this.context;
    return !isStopped() && this.isSynced() && !isBehind(db, conversationId);
  }

  /** An answer that was on its way while this changed may not know of it. */
  private state(): string {
    const { db, account } = this.context;
    const waiting = db.select({ id: outbox.id }).from(outbox).where(oneOf(outbox.op, PLAN_OPS)).all();
    return JSON.stringify([account.planChanges, waiting]);
  }
}
