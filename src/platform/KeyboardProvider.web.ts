import type { ReactNode } from "react";

/** Pages follow the keyboard without one. */
export function KeyboardProvider({ children }: { children: ReactNode }) {
  return children;
}
