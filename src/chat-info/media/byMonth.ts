import { datePiece } from "../../ui/datePieces";

export type MonthEntry<Item> = { key: string; month: string } | { key: string; items: Item[] };

/** Rows of up to `perRow` items, with a heading where a month begins. No two months share a row. */
export function byMonth<Item extends { at: number }>(
  items: readonly Item[],
  perRow: number,
  keyOf: (item: Item) => string,
): MonthEntry<Item>[] {
  const entries: MonthEntry<Item>[] = [];
  let month = "";
  let row: Item[] = [];
  for (const item of items) {
    const itsMonth = monthOf(item.at);
    if (itsMonth !== month) {
      month = itsMonth;
      entries.push({ key: `m-${month}-${keyOf(item)}`, month });
      row = [];
    }
    if (row.length % perRow === 0) {
      row = [];
      entries.push({ key: `r-${keyOf(item)}`, items: row });
    }
    row.push(item);
  }
  return entries;
}

/** "March", or "March 2025" when that was another year. */
export function monthOf(at: number, now = Date.now()): string {
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return datePiece(isThisYear ? "month" : "monthWithYear", at);
}
