import { and, desc, eq } from "drizzle-orm";
import { derivedId } from "../crypto/derivedId";
import type { AppDatabase } from "../db/handle";
import { planExpenses } from "../db/schema/places";
import type { Payment } from "../model/money";

const LABEL = "tolvex.payment";

/** What is there when somebody begins to write a payment down, by the service's time. */
export function paymentsBefore(db: AppDatabase, planId: string, now = Date.now()) {
  const entries = db
    .select({ id: planExpenses.id })
    .from(planExpenses)
    .where(eq(planExpenses.planId, planId));
  return { ids: new Set(entries.all().map(({ id }) => id)), at: now };
}

/**
 * The same wherever the same payment is written down: by who paid and by who was paid, perhaps without a connection.
 * The next one between the two gets another id, also when it has the same amount. One that was made since somebody began
 * is no earlier one: it may be this one, written down by the other person.
 */
export function paymentId(
  db: AppDatabase,
  planId: string,
  { from, to, amountMinor }: Payment,
  before = paymentsBefore(db, planId),
): string {
  const isPayment = and(eq(planExpenses.planId, planId), eq(planExpenses.kind, "transfer"));
  const last = db
    .select()
    .from(planExpenses)
    .where(isPayment)
    .orderBy(desc(planExpenses.createdAt), desc(planExpenses.id))
    .all()
    .filter(({ id, createdAt }) => before.ids.has(id) || createdAt < before.at)
    .find(({ paidBy, parts }) => [paidBy, parts[0]?.userId].every((id) => id === from || id === to));
  return derivedId(LABEL, planId, from, to, String(amountMinor), last?.id ?? "");
}
