import type { ContextMenuAreaProps } from "./contracts";

/** Phones have a long press for it, which the element brings along. */
export function ContextMenuArea({ children }: ContextMenuAreaProps) {
  return children;
}
