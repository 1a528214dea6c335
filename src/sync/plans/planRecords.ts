import { planExpenses, planItems, plans } from "../../db/schema/places";
import type { OutboxOp } from "../../db/schema/queues";
import { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../../model/plans";

/** A plan, an expense or an item of a checklist as people write it: without who made it and when. */
export type PlanRecord = SavePlanInput | SaveExpenseInput | SaveChecklistItemInput;

/** The same as it is stored: a row of one of the three tables. */
export interface PlanRow {
  id: string;
  conversationId: string;
  createdBy: string | null;
  createdAt: number;
  updatedAt: number;
  doneBy?: string | null;
  doneAt?: number | null;
}

const INPUTS = {
  "plan.save": SavePlanInput,
  "expense.save": SaveExpenseInput,
  "checklist.save": SaveChecklistItemInput,
};
export const TABLES = { "plan.save": plans, "expense.save": planExpenses, "checklist.save": planItems };
export type PlanSave = keyof typeof TABLES;

export const PLAN_OPS: OutboxOp[] = [
  "plan.save",
  "plan.delete",
  "expense.save",
  "expense.delete",
  "checklist.save",
  "checklist.delete",
];

/** One person's change takes all of these along: mixed with another one's, they would say what nobody meant. */
const TOGETHER = [
  ["startsOn", "endsOn"],
  ["amountMinor", "splitMode", "parts"],
];
/** Of a payment, the part names the receiver. */
const PAYMENT = ["kind", "paidBy", "amountMinor", "splitMode", "parts"];

export function isPlanSave(op: string): op is PlanSave {
  return Object.hasOwn(TABLES, op);
}

export function recordOf(save: PlanSave, row: PlanRow): PlanRecord {
  const columns = { ...row, done: Boolean(row.doneAt) };
  const fields = Object.keys(INPUTS[save].shape) as (keyof typeof columns)[];
  return Object.fromEntries(fields.map((field) => [field, columns[field]])) as unknown as PlanRecord;
}

/** Of an item, the first of these versions that has it ticked tells by whom. */
export function columnsOf(record: PlanRecord, ...versions: (PlanRow | null)[]) {
  if (!("done" in record)) return record;
  const { done, ...columns } = record;
  const ticked = done ? versions.find((row) => row?.doneAt) : null;
  return { ...columns, doneBy: ticked?.doneBy ?? null, doneAt: ticked?.doneAt ?? null };
}

export function withFields<Entry extends PlanRecord>(
  record: Entry,
  other: PlanRecord,
  fields: string[],
): Entry {
  return {
    ...record,
    ...Object.fromEntries(fields.map((field) => [field, other[field as keyof PlanRecord]])),
  };
}

/** With those that belong to them. */
export function changedFields(before: PlanRecord, after: PlanRecord): string[] {
  return fieldsOf(after)
    .filter((fields) => fields.some((field) => differs(before, after, field)))
    .flat();
}

function fieldsOf(record: PlanRecord): string[][] {
  const together = "kind" in record && record.kind === "transfer" ? [PAYMENT] : TOGETHER;
  const alone = Object.keys(record).filter((field) => !together.flat().includes(field));
  return [...together.filter(([field]) => field in record), ...alone.map((field) => [field])];
}

function differs(one: PlanRecord, other: PlanRecord, field: string): boolean {
  return textOf(one[field as keyof PlanRecord]) !== textOf(other[field as keyof PlanRecord]);
}

/** The same for equal values, in whatever order the members of an expense's parts stand. */
function textOf(value: unknown) {
  return JSON.stringify(value, ["userId", "amountMinor", "shares"]);
}
