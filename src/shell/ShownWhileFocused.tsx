import { useIsFocused } from "expo-router";
import type { ReactElement } from "react";
import { ScreenShown } from "../db/screenShown";
import { useFocusReturn } from "../platform/focusReturn";

/**
 * Around each screen of a stack: what another one covers need not follow the database. The navigator calls this as a
 * plain function, outside the screen, so it asks nothing itself.
 */
export function ShownWhileFocused({ children }: { children: ReactElement }) {
  return <Shown>{children}</Shown>;
}

function Shown({ children }: { children: ReactElement }) {
  const isShown = useIsFocused();
  useFocusReturn(isShown);
  return <ScreenShown value={isShown}>{children}</ScreenShown>;
}
