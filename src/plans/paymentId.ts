import { and, desc, eq } from "drizzle-orm";
import { derivedId } from "../crypto/derivedId";
import type { AppDatabase } from "../db/handle";
import { planExpenses } from "../db/schema/places";
import type { Payment } from "../model/money";

const LABEL = "tolvex.payment";

/**
 * The same wherever the same payment is written down: by who paid and by who was paid, perhaps without a connection.
 * The next one between the two gets another id, also when it has the same amount.
 */
export function paymentId(db: AppDatabase, planId: string, { from, to, amountMinor }: Payment): string {
  const isPayment = and(eq(planExpenses.planId, planId), eq(planExpenses.kind, "transfer"));
  const last = db
    .select({ id: planExpenses.id, paidBy: planExpenses.paidBy, parts: planExpenses.parts })
    .from(planExpenses)
    .where(isPayment)
    .orderBy(desc(planExpenses.createdAt), desc(planExpenses.id))
    .all()
    .find(({ paidBy, parts }) => [paidBy, parts[0]?.userId].every((id) => id === from || id === to));
  return derivedId(LABEL, planId, from, to, String(amountMinor), last?.id ?? "");
}
