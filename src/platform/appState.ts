import { AppState as SystemState } from "react-native";
import type { AppPhase, AppState } from "./contracts";

export const appState: AppState = {
  current: () => phaseOf(SystemState.currentState),
  onChange(listener) {
    const subscription = SystemState.addEventListener("change", (state) => listener(phaseOf(state)));
    return () => subscription.remove();
  },
  isLooking: () => true, // an app in the foreground is looked at
  onLooking: () => () => {},
  losesNetworkInBackground: true,
};

/** The system also has states that are none of these, while the app starts for example. */
function phaseOf(state: string | null | undefined): AppPhase {
  return state === "active" || state === "background" ? state : "inactive";
}
