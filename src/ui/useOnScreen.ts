import { useIsFocused } from "expo-router/react-navigation";
import { useSyncExternalStore } from "react";
import { appState } from "../platform/appState";

/** Whether the screen around this component can be seen. What moves without end rests while it can't. */
export function useOnScreen(): boolean {
  const isActive = useSyncExternalStore(appState.onChange, isAppActive);
  return useIsFocused() && isActive;
}

function isAppActive() {
  return appState.current() === "active";
}
