import { reloadAppAsync } from "expo";

/** Loads the script side anew, from its first line. Fails when the system refuses. */
export function restartApp(): Promise<void> {
  return reloadAppAsync();
}
