import { createContext, type ReactNode, use, useLayoutEffect, useState } from "react";

/** Those above the app's own, the front one last. */
const windows: object[] = [];

/** Null in the app's own window. */
const WindowAround = createContext<object | null>(null);

/** Around everything in a `Modal`. */
export function InOwnWindow({ children }: { children: ReactNode }) {
  const [window] = useState(() => ({}));
  useLayoutEffect(() => {
    windows.push(window);
    return () => void windows.splice(windows.indexOf(window), 1);
  }, [window]);
  return <WindowAround value={window}>{children}</WindowAround>;
}

/** Whether the component that asks stands in the window in front. */
export function useIsFrontWindow(): () => boolean {
  const window = use(WindowAround);
  return () => (windows.at(-1) ?? null) === window;
}
