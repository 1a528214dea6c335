import { t } from "../foundation/i18n";

interface ExpenseCategory {
  /** As stored with the expense. */
  id: string;
  emoji: string;
  /** Worded at each read, so it follows the language. */
  readonly label: string;
}

export const EXPENSE_CATEGORIES: ExpenseCategory[] = [
  category("food", "🍽️", () => t("Food")),
  category("drinks", "🍻", () => t("Drinks")),
  category("groceries", "🛒", () => t("Groceries")),
  category("stay", "🏨", () => t("Stay")),
  category("transport", "🚕", () => t("Transport")),
  category("fuel", "⛽", () => t("Fuel")),
  category("tickets", "🎟️", () => t("Tickets")),
  category("fun", "🎢", () => t("Fun")),
  category("shopping", "🛍️", () => t("Shopping")),
  category("other", "💸", () => t("Other")),
];

export const PLAN_EMOJIS = ["🏖️", "🏔️", "🏙️", "🚐", "🏕️", "🎉", "⛷️", "🍽️", "✈️", "🎂", "🎸", "⚽"];

/** An unknown category, such as one of a newer version, counts as "other". */
export function categoryFor(id: string | null): ExpenseCategory {
  const other = EXPENSE_CATEGORIES[EXPENSE_CATEGORIES.length - 1];
  return EXPENSE_CATEGORIES.find((known) => known.id === id) ?? other;
}

function category(id: string, emoji: string, label: () => string): ExpenseCategory {
  return {
    id,
    emoji,
    get label() {
      return label();
    },
  };
}
