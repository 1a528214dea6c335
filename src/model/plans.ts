import { z } from "zod";
import { LIMITS } from "./limits";
import { IsoDate, text, trimmedText, Uuid } from "./scalars";

/** A calendar day as written on a plan, in nobody's time zone; only the shape is checked. */
export const IsoDay = z.string().regex(/^\d{4}-\d{2}-\d{2}$/);
export type IsoDay = z.infer<typeof IsoDay>;

/** An ISO 4217 code; only the shape is checked. */
export const Currency = z.string().regex(/^[A-Z]{3}$/);
export type Currency = z.infer<typeof Currency>;

export const SplitMode = z.enum(["equal", "amounts", "shares"]);
export type SplitMode = z.infer<typeof SplitMode>;

/** A transfer is a payment between two people: its one part is the payee with the whole amount. */
export const ExpenseKind = z.enum(["expense", "transfer"]);
export type ExpenseKind = z.infer<typeof ExpenseKind>;

export const PlanView = z.object({
  id: Uuid,
  conversationId: Uuid,
  createdBy: Uuid.nullable(),
  title: trimmedText(1, LIMITS.MAX_PLAN_TITLE_CHARS),
  emoji: text(0, 16).nullable(),
  /** The key of one of the app's own cover pictures. */
  cover: text(0, 32).nullable(),
  startsOn: IsoDay.nullable(),
  endsOn: IsoDay.nullable(),
  currency: Currency,
  createdAt: IsoDate,
  updatedAt: IsoDate,
});
export type PlanView = z.infer<typeof PlanView>;

/** What one person bears of an expense; `shares` is kept so that the entry can be edited again. */
export const ExpensePart = z.object({
  userId: Uuid,
  amountMinor: z.int().min(0),
  shares: z.int().min(1).max(100).optional(),
});
export type ExpensePart = z.infer<typeof ExpensePart>;

export const ExpenseView = z.object({
  id: Uuid,
  planId: Uuid,
  conversationId: Uuid,
  kind: ExpenseKind,
  title: trimmedText(0, LIMITS.MAX_EXPENSE_TITLE_CHARS),
  amountMinor: z.int().min(1).max(LIMITS.MAX_EXPENSE_MINOR),
  paidBy: Uuid,
  splitMode: SplitMode,
  parts: z.array(ExpensePart).min(1).max(LIMITS.MAX_GROUP_MEMBERS),
  category: text(0, 24).nullable(),
  spentOn: IsoDay,
  receiptBlobId: Uuid.nullable(),
  createdBy: Uuid.nullable(),
  createdAt: IsoDate,
  updatedAt: IsoDate,
});
export type ExpenseView = z.infer<typeof ExpenseView>;

export const ChecklistItemView = z.object({
  id: Uuid,
  planId: Uuid,
  conversationId: Uuid,
  text: trimmedText(1, LIMITS.MAX_CHECKLIST_TEXT_CHARS),
  assigneeId: Uuid.nullable(),
  doneBy: Uuid.nullable(),
  doneAt: IsoDate.nullable(),
  /** Sorts the items of a plan; a moved item takes a number between its new neighbours'. */
  position: z.number(),
  createdBy: Uuid.nullable(),
  createdAt: IsoDate,
  updatedAt: IsoDate,
});
export type ChecklistItemView = z.infer<typeof ChecklistItemView>;

export const SavePlanInput = PlanView.pick({
  id: true,
  conversationId: true,
  title: true,
  emoji: true,
  cover: true,
  startsOn: true,
  endsOn: true,
  currency: true,
});
export type SavePlanInput = z.infer<typeof SavePlanInput>;

export const SaveExpenseInput = ExpenseView.pick({
  id: true,
  planId: true,
  kind: true,
  title: true,
  amountMinor: true,
  paidBy: true,
  splitMode: true,
  parts: true,
  category: true,
  spentOn: true,
  receiptBlobId: true,
});
export type SaveExpenseInput = z.infer<typeof SaveExpenseInput>;

export const SaveChecklistItemInput = ChecklistItemView.pick({
  id: true,
  planId: true,
  text: true,
  assigneeId: true,
  position: true,
}).extend({ done: z.boolean() });
export type SaveChecklistItemInput = z.infer<typeof SaveChecklistItemInput>;

export const PlansResponse = z.object({
  plans: z.array(PlanView),
  expenses: z.array(ExpenseView),
  items: z.array(ChecklistItemView),
});
export type PlansResponse = z.infer<typeof PlansResponse>;
