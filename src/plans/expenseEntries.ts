import type { Expense } from "./planQueries";

/** What the list of expenses is made of: days, and under each a card that is drawn row by row. */
export type ExpenseEntry =
  { key: string; day: string } | { key: string; expense: Expense; isFirst: boolean; isLast: boolean };

/** For expenses from the newest to the oldest. */
export function byDay(expenses: readonly Expense[]): ExpenseEntry[] {
  return expenses.flatMap((expense, index): ExpenseEntry[] => {
    const { id, spentOn } = expense;
    const isFirst = expenses[index - 1]?.spentOn !== spentOn;
    const isLast = expenses[index + 1]?.spentOn !== spentOn;
    const row = { key: id, expense, isFirst, isLast };
    return isFirst ? [{ key: spentOn, day: spentOn }, row] : [row];
  });
}
