/*
 * Puts a plan's title and somebody's balance into words and a color. The balance functions share
 * one rule: above zero the person is owed money, below zero they owe it, and zero is even.
 */
import { t } from "../foundation/i18n";
import type { Color, Theme } from "../ui/colors";
import { formatMoney } from "./amounts";

export function titleWithEmoji({ emoji, title }: { emoji: string | null; title: string }): string {
  return emoji ? `${emoji} ${title}` : title;
}

export function balanceWords(balance: number, currency: string): string {
  // The wording tells the direction, so -1500 is shown as an amount of 1500 without its sign.
  const value = formatMoney(Math.abs(balance), currency);
  if (balance === 0) return t("You're even");
  return balance > 0 ? t("You're owed {value}", { value }) : t("You owe {value}", { value });
}

/** For a narrow place that says already whose it is. */
export function balanceShort(balance: number, currency: string): string {
  const value = formatMoney(Math.abs(balance), currency);
  if (balance === 0) return t("even");
  return balance > 0 ? t("you get {value}", { value }) : t("you owe {value}", { value });
}

/**
 * The caller picks the color for zero.
 */
export function balanceColor(balance: number, theme: Theme, even: Color): Color {
  if (balance === 0) return even;
  return balance > 0 ? theme.success : theme.danger;
}
