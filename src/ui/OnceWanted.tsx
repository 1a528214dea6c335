import { type ReactNode, Suspense, useRef } from "react";

interface OnceWantedProps {
  isWanted: boolean;
  /** A sheet made with `lazy`. */
  children: ReactNode;
}

/** A sheet whose code comes when it is first opened. From then on it stays, so that it can close in its own time. */
export function OnceWanted({ isWanted, children }: OnceWantedProps) {
  const wasWanted = useRef(false);
  wasWanted.current ||= isWanted;
  return wasWanted.current && <Suspense>{children}</Suspense>;
}
