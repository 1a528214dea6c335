import type { ExpensePart, ExpenseView } from "./plans";

// Amounts are whole minor units (cents, yen). Every phone must come to the same figures, so the order in
// which left-over units are given away is part of the rule.

export interface Payment {
  from: string;
  to: string;
  amountMinor: number;
}

/** Units that cannot be divided go to the first in the list, one each. */
export function splitEqually(amountMinor: number, userIds: string[]) {
  const base = Math.floor(amountMinor / userIds.length);
  const leftOver = amountMinor - base * userIds.length;
  return userIds.map((userId, index) => ({ userId, amountMinor: index < leftOver ? base + 1 : base }));
}

/** Left-over units go to those who lost the largest fraction by rounding down. */
export function splitByShares(amountMinor: number, people: { userId: string; shares: number }[]) {
  const total = people.reduce((sum, person) => sum + person.shares, 0);
  if (total <= 0) return [];
  const exact = people.map(({ shares }) => (amountMinor * shares) / total);
  const parts = people.map((person, index) => ({ ...person, amountMinor: Math.floor(exact[index]) }));
  const leftOver = amountMinor - parts.reduce((sum, part) => sum + part.amountMinor, 0);
  const byLostFraction = parts
    .map((part, index) => ({ part, lost: exact[index] - part.amountMinor }))
    .sort((a, b) => b.lost - a.lost);
  byLostFraction.forEach(({ part }, rank) => {
    if (rank < leftOver) part.amountMinor += 1;
  });
  return parts;
}

/** Above zero: is owed money. Below zero: owes it. Recorded payments count like expenses. */
export function balancesOf(
  expenses: (Pick<ExpenseView, "paidBy" | "amountMinor"> & {
    parts: Pick<ExpensePart, "userId" | "amountMinor">[];
  })[],
): Map<string, number> {
  const balances = new Map<string, number>();
  const add = (userId: string, amount: number) => balances.set(userId, (balances.get(userId) ?? 0) + amount);
  for (const { paidBy, amountMinor, parts } of expenses) {
    add(paidBy, amountMinor);
    for (const part of parts) add(part.userId, -part.amountMinor);
  }
  return balances;
}

/** Proposes who pays whom: the largest debt goes to the largest credit until one side is settled. */
export function settleUp(balances: Map<string, number>): Payment[] {
  const people = [...balances].map(([userId, balance]) => ({ userId, amount: Math.abs(balance), balance }));
  let creditors = people.filter(({ balance }) => balance > 0);
  let debtors = people.filter(({ balance }) => balance < 0);
  const payments: Payment[] = [];
  while (creditors.length > 0 && debtors.length > 0) {
    const creditor = creditors.sort(byAmountThenId)[0];
    const debtor = debtors.sort(byAmountThenId)[0];
    const amountMinor = Math.min(creditor.amount, debtor.amount);
    payments.push({ from: debtor.userId, to: creditor.userId, amountMinor });
    creditor.amount -= amountMinor;
    debtor.amount -= amountMinor;
    creditors = creditors.filter(({ amount }) => amount > 0);
    debtors = debtors.filter(({ amount }) => amount > 0);
  }
  return payments;
}

function byAmountThenId(a: { amount: number; userId: string }, b: { amount: number; userId: string }) {
  if (a.amount !== b.amount) return b.amount - a.amount;
  return a.userId < b.userId ? -1 : 1;
}
