import { type ComponentRef, useEffect, useRef } from "react";
import { View, type ViewProps } from "react-native";
import type { RowsEntryProps } from "./contracts";

/** Rows, and what can be pressed within them. */
const ROWS =
  ':is([role="button"], [role="link"], [role="switch"], [role="checkbox"], [role="slider"])[tabindex="-1"]';
const ENTRY = "[data-rows-entry]";

/** For the surface of each row, and each control on it. A long list is one stop for the Tab key, or nobody would ever get past it. */
export const ROW_FOCUS = { tabIndex: -1 } as const;

/** Around a list: the arrow keys go from row to row. */
export function RowKeys(view: ViewProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => (ref.current instanceof HTMLElement ? moveByKeys(ref.current) : undefined), []);
  return <View {...view} ref={ref} />;
}

/** Stands before the first row and hands on the focus that the Tab key brings: to the first row in sight, or the last. */
export function RowsEntry({ at = "start" }: RowsEntryProps) {
  // The browser build passes it on as data-rows-entry.
  const mark = { dataSet: { rowsEntry: at } };
  return <View {...mark} tabIndex={0} />;
}

function moveByKeys(list: HTMLElement) {
  /** The row that had the focus last: the Tab key comes back to it. */
  let last: HTMLElement | null = null;
  const isRow = (target: EventTarget | null) => target instanceof HTMLElement && target.matches(ROWS);

  const onFocus = ({ target }: FocusEvent) => {
    const entry = list.querySelector<HTMLElement>(ENTRY);
    if (target === entry) {
      const isStillThere = last && list.contains(last) && isInSight(last, list);
      const inSight = rowsOf(list).filter((row) => isInSight(row, list));
      (isStillThere ? last : inSight.at(entry?.dataset.rowsEntry === "end" ? -1 : 0))?.focus();
    } else if (isRow(target)) {
      last = target as HTMLElement;
      // Going back with Shift and Tab must lead past it.
      if (entry) entry.tabIndex = -1;
    }
  };
  const onBlur = ({ relatedTarget }: FocusEvent) => {
    const entry = list.querySelector<HTMLElement>(ENTRY);
    if (entry && !isRow(relatedTarget)) entry.tabIndex = 0;
  };
  const onKey = (event: KeyboardEvent) => {
    if (!isRow(event.target) || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const step = { ArrowDown: 1, ArrowUp: -1, ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!step) return;
    const row = event.target as HTMLElement;
    const rows = rowsOf(list);
    const next = rows.at(Math.max(0, rows.indexOf(row) + step));
    // Within a line. A slider goes sideways itself.
    const isSideways = event.key === "ArrowRight" || event.key === "ArrowLeft";
    if (isSideways && (!next || topOf(next) !== topOf(row) || row.matches('[role="slider"]'))) return;
    event.preventDefault();
    next?.focus();
  };

  list.addEventListener("focusin", onFocus);
  list.addEventListener("focusout", onBlur);
  list.addEventListener("keydown", onKey);
  return () => {
    list.removeEventListener("focusin", onFocus);
    list.removeEventListener("focusout", onBlur);
    list.removeEventListener("keydown", onKey);
  };
}

/** From top to bottom: the list itself keeps them in any order. */
function rowsOf(list: HTMLElement) {
  return [...list.querySelectorAll<HTMLElement>(ROWS)].sort((a, b) => topOf(a) - topOf(b));
}

function isInSight(row: HTMLElement, list: HTMLElement) {
  const { top, bottom } = list.getBoundingClientRect();
  const place = topOf(row);
  return place >= top && place < bottom;
}

function topOf(element: HTMLElement) {
  return element.getBoundingClientRect().top;
}
