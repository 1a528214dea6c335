import { useState } from "react";

/** A row whose swipe actions can stand open. */
export interface RowHandle {
  close(): void;
}

/** For a list: the row that opens closes the one that was open. The callback stays the same. */
export function useOneOpenRow() {
  const [onRowOpen] = useState(() => {
    let open: RowHandle | null = null;
    return (row: RowHandle) => {
      if (open !== row) open?.close();
      open = row;
    };
  });
  return onRowOpen;
}
