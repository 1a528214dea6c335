import type { TouchMarginProps } from "./contracts";

/** The phone's own `hitSlop` does this. */
export function TouchMargin(_: TouchMarginProps) {
  return null;
}
