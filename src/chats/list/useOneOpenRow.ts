import { usePathname } from "expo-router";
import { useEffect, useState } from "react";

/** A row whose swipe actions can stand open. */
export interface RowHandle {
  close(): void;
}

/** For a list: an open row closes when another one opens, and when the person goes elsewhere. The callback stays the same. */
export function useOneOpenRow() {
  const path = usePathname();
  const [{ onRowOpen, close }] = useState(() => {
    let open: RowHandle | null = null;
    return {
      onRowOpen(row: RowHandle) {
        if (open !== row) open?.close();
        open = row;
      },
      close: () => open?.close(),
    };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page is the reason
  useEffect(() => close, [path]);
  return onRowOpen;
}
