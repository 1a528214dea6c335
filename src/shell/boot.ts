import type { AuthState } from "../auth/authStore";

export interface BootState {
  isDatabaseOpen: boolean;
  auth: AuthState["status"];
  /** Or given up. */
  areFontsReady: boolean;
  hasEngineStarted: boolean;
}

/** What stands on the screen: signed-in pages rely on the engine, and everything on the database. */
export function bootStage(state: BootState): "databaseProblem" | "waiting" | "ready" {
  if (!state.isDatabaseOpen) return "databaseProblem";
  const isAccountReady = state.auth === "signedIn" ? state.hasEngineStarted : state.auth === "signedOut";
  return isAccountReady && state.areFontsReady ? "ready" : "waiting";
}
