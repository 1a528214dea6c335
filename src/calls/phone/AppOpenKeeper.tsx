import { usePathname } from "expo-router";
import { useEffect } from "react";
import { setAppOpen } from "./appIsOpen";

/** Tells what is answered on the phone's own call screen when the app has pages for it. Draws nothing. */
export function AppOpenKeeper() {
  // The address of every start gives way to the chats first.
  const hasPages = usePathname() !== "/";
  useEffect(() => {
    if (!hasPages) return;
    setAppOpen(true);
    return () => setAppOpen(false);
  }, [hasPages]);
  return null;
}
