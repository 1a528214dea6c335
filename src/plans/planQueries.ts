/*
 * Reads plans, expenses and checklist items from the local database, and works out the order of
 * plans, the balances and who may change something. The exported functions run prepared queries
 * that stand at the end, which works because they are touched only when a function is called.
 * Sorting by phase and adding up happen in code, after the rows are read. `bannerPlan` relies on
 * the order that `plansIn` gives, and `planTotals` hands its rows to `totalsOf`, which needs no
 * database.
 */
import { asc, desc, eq, getTableColumns } from "drizzle-orm";
import { chatRights } from "../db/chatRights";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { allMemberIds, getUser } from "../db/peopleQueries";
import { given, prepared } from "../db/prepared";
import { rowReader } from "../db/rowReader";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { isoDay } from "../foundation/rules/days";
import { allows } from "../model/conversations";
import { balancesOf } from "../model/money";
import { inBanner, type PlanPhase, planPhase } from "./planTime";

export type Plan = typeof plans.$inferSelect;
/** An expense, or a payment from one person to another. */
export type Expense = typeof planExpenses.$inferSelect;
export type PlanItem = typeof planItems.$inferSelect;

export interface PlanTotals {
  /** Without payments. */
  spentMinor: number;
  expenseCount: number;
  /** By user id, with payments. Above zero: the others owe it. */
  balances: ReadonlyMap<string, number>;
  /**
   * The entry of `balances` for the person asked about, or 0 if there is none.
   */
  myBalance: number;
  itemCount: number;
  doneCount: number;
}

/**
 * The place in this list is the rank in `plansIn`. A new phase has to be added here, as `indexOf`
 * gives -1 for an absent one and would put it first.
 */
const PHASES: PlanPhase[] = ["ongoing", "upcoming", "undated", "ended"];

export function getPlan(db: AppDatabase, planId: string): Plan | undefined {
  return planById(db).get({ planId });
}

/**
 * Whether the service would take a change: not after leaving, not between two people of whom one is blocked, and only
 * from admins where only they post, since each change is told in the chat.
 */
export function mayChangePlans(db: AppDatabase, conversationId: string, meId: string): boolean {
  const chat = getConversation(db, conversationId);
  // A chat that is not known here counts like one that was left.
  if (!chat || chat.left) return false;
  if (chat.kind !== "direct") return allows(chat.postMessages, chatRights(db, conversationId, meId).role);
  const others = allMemberIds(db, conversationId).filter((id) => id !== meId);
  // Somebody without a user row does not stand in the way, and with nobody else in the chat
  // `every` is true.
  return others.map((id) => getUser(db, id)).every((user) => !user?.blocked && !user?.deleted);
}

/** What is on or comes next stands first. */
export function plansIn(db: AppDatabase, conversationId: string, today = isoDay()): Plan[] {
  // The query returns plans by creation time and the sort is stable, so plans with the same phase
  // and first day stay in that order.
  return plansOfChat(db)
    .all({ conversationId })
    .map((plan) => ({ plan, phase: planPhase(plan, today) }))
    .sort((a, b) => {
      if (a.phase !== b.phase) return PHASES.indexOf(a.phase) - PHASES.indexOf(b.phase);
      const byStart = compare(a.plan.startsOn ?? "", b.plan.startsOn ?? "");
      // Ended plans run backwards, the latest start first; the other phases run from the earliest
      // start.
      return a.phase === "ended" ? -byStart : byStart;
    })
    .map(({ plan }) => plan);
}

/** The one that the chat shows above its messages. */
export function bannerPlan(
  db: AppDatabase,
  conversationId: string,
  today = isoDay(),
  now = Date.now(),
): Plan | null {
  // The first match is enough: a plan under way is found before one to come, and that before an
  // undated one.
  return plansIn(db, conversationId, today).find((plan) => inBanner(plan, today, now)) ?? null;
}

/** With the payments, newest first. */
export function expensesOf(db: AppDatabase, planId: string): Expense[] {
  // `values` gives each row as a bare array, and the reader puts the column names back.
  return expensesOfPlan(db).values({ planId }).map(readExpense);
}

export function hasExpenses(db: AppDatabase, planId: string): boolean {
  // Fetches one id at most, so the answer costs the same however many expenses there are.
  return firstOfPlan(db).get({ planId }) !== undefined;
}

export function getExpense(db: AppDatabase, expenseId: string): Expense | undefined {
  return expenseById(db).get({ expenseId });
}

export function itemsOf(db: AppDatabase, planId: string): PlanItem[] {
  return itemsOfPlan(db).all({ planId });
}

export function planTotals(db: AppDatabase, planId: string, meId: string): PlanTotals {
  return totalsOf(amountsOfPlan(db).values({ planId }).map(readAmounts), itemsOf(db, planId), meId);
}

/**
 * Takes plain lists with just the fields it needs, so entries from elsewhere than the database can
 * be totalled too.
 */
export function totalsOf(
  expenses: readonly Pick<Expense, "kind" | "amountMinor" | "paidBy" | "parts">[],
  items: readonly Pick<PlanItem, "doneAt">[],
  meId: string,
): PlanTotals {
  const spent = expenses.filter(({ kind }) => kind === "expense");
  // Payments stay in here, unlike in `spent`. The copy keeps the caller's list out of the other
  // function's hands.
  const balances = balancesOf([...expenses]);
  return {
    spentMinor: spent.reduce((sum, { amountMinor }) => sum + amountMinor, 0),
    expenseCount: spent.length,
    balances,
    myBalance: balances.get(meId) ?? 0,
    itemCount: items.length,
    doneCount: items.filter(({ doneAt }) => doneAt !== null).length,
  };
}

/** What one entry changes in somebody's balance. */
export function myEffect({ paidBy, amountMinor, parts }: Expense, userId: string): number {
  const part = parts.find((one) => one.userId === userId)?.amountMinor ?? 0;
  // Who pays 3000 with an own part of 1500 gains 1500; who only has a part of 1500 loses 1500. For
  // a payment the payer gains the amount and the receiver loses it.
  return (paidBy === userId ? amountMinor : 0) - part;
}

/**
 * Gives 1, 0 or -1 by plain text order, which for ISO days is the order in time. No locale is
 * involved.
 */
function compare(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}

/**
 * The name in `given` has to be the key that callers pass when they run the query.
 */
const planById = prepared((db) =>
  db
    .select()
    .from(plans)
    .where(eq(plans.id, given("planId")))
    .prepare(),
);

/**
 * `plansIn` depends on this order to settle ties.
 */
const plansOfChat = prepared((db) =>
  db
    .select()
    .from(plans)
    .where(eq(plans.conversationId, given("conversationId")))
    .orderBy(asc(plans.createdAt))
    .prepare(),
);

const expenseById = prepared((db) =>
  db
    .select()
    .from(planExpenses)
    .where(eq(planExpenses.id, given("expenseId")))
    .prepare(),
);

/**
 * Shared by the three expense queries of a plan, so each of them takes `planId`.
 */
const isOfPlan = eq(planExpenses.planId, given("planId"));

/**
 * Has to cover the same columns in the same order as the `select()` below, which takes the whole
 * table.
 */
const readExpense = rowReader(getTableColumns(planExpenses));
const expensesOfPlan = prepared((db) =>
  db
    .select()
    .from(planExpenses)
    .where(isOfPlan)
    .orderBy(desc(planExpenses.spentOn), desc(planExpenses.createdAt))
    .prepare(),
);

const firstOfPlan = prepared((db) =>
  db.select({ id: planExpenses.id }).from(planExpenses).where(isOfPlan).limit(1).prepare(),
);

const { kind, amountMinor, paidBy, parts } = planExpenses;
/**
 * One object serves the query and its reader, so values and names cannot get out of step. Totals
 * need just these four columns.
 */
const AMOUNTS = { kind, amountMinor, paidBy, parts };
const readAmounts = rowReader(AMOUNTS);
const amountsOfPlan = prepared((db) => db.select(AMOUNTS).from(planExpenses).where(isOfPlan).prepare());

const itemsOfPlan = prepared((db) =>
  db
    .select()
    .from(planItems)
    .where(eq(planItems.planId, given("planId")))
    .orderBy(asc(planItems.position), asc(planItems.createdAt))
    .prepare(),
);
