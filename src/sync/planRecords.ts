import type { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../model/plans";

/** A plan, an expense or an item of a checklist as people write it: without who made it and when. */
export type PlanRecord = SavePlanInput | SaveExpenseInput | SaveChecklistItemInput;

/** One person's change takes all of these along: mixed with another one's, they would say what nobody meant. */
const TOGETHER = [
  ["startsOn", "endsOn"],
  ["amountMinor", "splitMode", "parts"],
];
/** Of a payment, the part names the receiver. */
const PAYMENT = ["kind", "paidBy", "amountMinor", "splitMode", "parts"];

/** The latest version with what was changed between the two others put on top, so that two people's changes both stay. */
export function withChanges<Entry extends PlanRecord>(
  latest: Entry,
  before: Entry | null,
  after: Entry,
): Entry {
  return before ? withFields(latest, after, changedFields(before, after)) : after;
}

export function withFields<Entry extends PlanRecord>(record: Entry, other: Entry, fields: string[]): Entry {
  return { ...record, ...Object.fromEntries(fields.map((field) => [field, other[field as keyof Entry]])) };
}

/** With those that belong to them. */
export function changedFields(before: PlanRecord, after: PlanRecord): string[] {
  return fieldsOf(after)
    .filter((fields) => fields.some((field) => differs(before, after, field)))
    .flat();
}

export function isSameRecord(one: PlanRecord, other: PlanRecord): boolean {
  return Object.keys(one).every((field) => !differs(one, other, field));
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
