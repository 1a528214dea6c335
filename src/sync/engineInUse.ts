import type { SyncEngine } from "./engine";

// Apart from what builds the engine: the first page has buttons that call it, and does without its code.

let inUse: SyncEngine | null = null;

/** Only the connection calls this. */
export function setEngineInUse(engine: SyncEngine | null) {
  inUse = engine;
}

export function getEngine(): SyncEngine {
  if (!inUse) throw new Error("Sync engine is not running");
  return inUse;
}

/** Null while nobody is signed in. */
export function maybeEngine(): SyncEngine | null {
  return inUse;
}
