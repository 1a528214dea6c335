import { t } from "../foundation/i18n";
import { addDays, daysBetween, isoDay } from "../foundation/rules/days";
import { LIMITS } from "../model/limits";
import { splitByShares, splitEqually } from "../model/money";
import type { ExpenseKind, ExpensePart, SaveExpenseInput, SplitMode } from "../model/plans";
import { toggled } from "../people/picked";
import { formatMoney, minorDigits, parseMoney } from "./amounts";
import type { Expense, Plan } from "./planQueries";

/** What was typed and chosen. It keeps what another kind or way of splitting doesn't show. */
export interface ExpenseForm {
  kind: ExpenseKind;
  amountText: string;
  title: string;
  category: string;
  payerId: string;
  /** Of a payment. */
  recipientId: string | null;
  splitMode: SplitMode;
  /** Null for everybody, also those who join the chat meanwhile. */
  includedIds: readonly string[] | null;
  amountTexts: Readonly<Record<string, string>>;
  shares: Readonly<Record<string, number>>;
  day: string;
  receiptBlobId: string | null;
}

const FIRST_CATEGORY = "food";
const MOST_SHARES = 20;
const MOST_DAYS = 500;

export function newExpense(meId: string): ExpenseForm {
  return {
    kind: "expense",
    amountText: "",
    title: "",
    category: FIRST_CATEGORY,
    payerId: meId,
    recipientId: null,
    splitMode: "equal",
    includedIds: null,
    amountTexts: {},
    shares: {},
    day: isoDay(),
    receiptBlobId: null,
  };
}

export function formOf(expense: Expense, currency: string): ExpenseForm {
  const { kind, title, category, paidBy, splitMode, parts, spentOn, receiptBlobId } = expense;
  const isPayment = kind === "transfer";
  const ofParts = <Value>(read: (part: ExpensePart) => Value) =>
    Object.fromEntries(parts.map((part) => [part.userId, read(part)]));
  return {
    ...{ kind, title, splitMode, receiptBlobId },
    amountText: plainAmount(expense.amountMinor, currency),
    category: category ?? FIRST_CATEGORY,
    payerId: paidBy,
    recipientId: isPayment ? (parts[0]?.userId ?? null) : null,
    includedIds: isPayment ? null : parts.map(({ userId }) => userId).sort(),
    amountTexts: splitMode === "amounts" ? ofParts((part) => plainAmount(part.amountMinor, currency)) : {},
    shares: splitMode === "shares" ? ofParts((part) => part.shares ?? 1) : {},
    day: spentOn,
  };
}

/**
 * On which it can have been paid: around the plan's first one, and today. Flights are paid for months before, and
 * some pay back long after.
 */
export function offeredDays(
  { startsOn }: Pick<Plan, "startsOn">,
  today = isoDay(),
): { from: string; days: number } {
  if (!startsOn) return { from: addDays(today, -90), days: 180 };
  const [from] = [addDays(startsOn, -30), addDays(today, -7)].sort();
  const [, end] = [addDays(startsOn, 90), addDays(today, 1)].sort();
  const days = daysBetween(from, end);
  // Somebody's slip can have put the plan into another century.
  return days <= MOST_DAYS ? { from, days } : { from: addDays(today, -90), days: 180 };
}

export function isIncluded({ includedIds }: ExpenseForm, userId: string): boolean {
  return includedIds?.includes(userId) ?? true;
}

export function withToggled(form: ExpenseForm, userId: string, peopleIds: readonly string[]): ExpenseForm {
  return { ...form, includedIds: toggled(form.includedIds ?? peopleIds, userId) };
}

/** One share more or less; an entry may have come with more than this form gives. */
export function withShares(form: ExpenseForm, userId: string, step: 1 | -1): ExpenseForm {
  const count = form.shares[userId] ?? 1;
  const next = step > 0 ? Math.min(MOST_SHARES, count + 1) : Math.max(1, count - 1);
  return { ...form, shares: { ...form.shares, [userId]: next } };
}

/**
 * In which order an entry is split again, by whoever puts it right: odd cents stay where they are, and so does the
 * part of somebody whom this phone doesn't know.
 */
export function splitOrder(
  stored: Pick<Expense, "parts"> | undefined,
  peopleIds: readonly string[],
): string[] {
  return [...new Set([...(stored?.parts ?? []).map(({ userId }) => userId), ...peopleIds])];
}

export interface ExpenseSplit {
  /** 0 while nothing readable is typed. */
  amountMinor: number;
  parts: ExpensePart[];
  /** Why it can't be saved, where that needs words. */
  problem: string | null;
  canSave: boolean;
}

/** What the form comes to. Left-over cents go to the first of `peopleIds`. */
export function splitOf(form: ExpenseForm, peopleIds: readonly string[], currency: string): ExpenseSplit {
  const amountMinor = parseMoney(form.amountText, currency) ?? 0;
  const parts = partsOf(form, amountMinor, peopleIds, currency);
  const problem = amountMinor > 0 ? problemOf(form, amountMinor, parts, currency) : null;
  const canSave = amountMinor > 0 && amountMinor <= LIMITS.MAX_EXPENSE_MINOR && !problem;
  return { amountMinor, parts, problem, canSave };
}

export function expenseFrom(
  form: ExpenseForm,
  { amountMinor, parts }: ExpenseSplit,
  { id, planId }: { id: string; planId: string },
): SaveExpenseInput {
  const { kind, payerId: paidBy, day: spentOn } = form;
  const saved = { id, planId, kind, amountMinor, paidBy, parts, spentOn };
  if (kind === "transfer") {
    return { ...saved, title: "", splitMode: "amounts", category: null, receiptBlobId: null };
  }
  const title = form.title.trim().slice(0, LIMITS.MAX_EXPENSE_TITLE_CHARS).trimEnd();
  const { splitMode, category, receiptBlobId } = form;
  return { ...saved, title, splitMode, category, receiptBlobId };
}

function partsOf(
  form: ExpenseForm,
  amountMinor: number,
  peopleIds: readonly string[],
  currency: string,
): ExpensePart[] {
  if (form.kind === "transfer") return form.recipientId ? [{ userId: form.recipientId, amountMinor }] : [];
  const included = peopleIds.filter((userId) => isIncluded(form, userId));
  switch (form.splitMode) {
    case "equal":
      return splitEqually(amountMinor, included);
    case "shares":
      return splitByShares(
        amountMinor,
        included.map((userId) => ({ userId, shares: form.shares[userId] ?? 1 })),
      );
    case "amounts":
      return peopleIds.flatMap((userId) => {
        const part = parseMoney(form.amountTexts[userId] ?? "", currency);
        return part ? [{ userId, amountMinor: part }] : [];
      });
  }
}

function problemOf(
  { kind, payerId, recipientId }: ExpenseForm,
  amountMinor: number,
  parts: readonly ExpensePart[],
  currency: string,
): string | null {
  if (kind === "transfer") {
    if (!recipientId) return t("Who got the money?");
    return recipientId === payerId ? t("Pick two different people") : null;
  }
  if (parts.length === 0) return t("Split it with at least one person");
  const leftOver = amountMinor - parts.reduce((sum, part) => sum + part.amountMinor, 0);
  if (leftOver === 0) return null;
  const value = formatMoney(Math.abs(leftOver), currency);
  return leftOver > 0 ? t("{value} left to split", { value }) : t("{value} too much", { value });
}

/** For a field: as somebody would type it, in any language. */
function plainAmount(amountMinor: number, currency: string): string {
  const digits = minorDigits(currency);
  return (amountMinor / 10 ** digits).toFixed(digits);
}
