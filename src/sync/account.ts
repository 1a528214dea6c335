import type { E2ee } from "../crypto/core";
import type { MediaRef } from "../db/contentMedia";
import { HeldChanges } from "./incoming/heldChanges";

/** What the appliers know of the account whose database they write. Tests hold those of several phones at once. */
export interface SyncAccount {
  readonly meId: string;
  /** The phone's own time, in milliseconds. */
  now(): number;
  readonly e2ee: Pick<
    E2ee,
    "openContent" | "receiveSealedReaction" | "markEncrypted" | "forgetPlan" | "retireOwnKeys"
  >;
  readonly heldChanges: HeldChanges;
  /** Messages that clears took away, until `takeCleared` hands them on. */
  cleared: ClearedMessages;
  /** By chat: told each time the service has said how the person keeps it. */
  readonly chatWatchers: Map<string, () => void>;
  /** Counts what was changed in plans, here and by others: an answer asked for before may not know of it. */
  planChanges: number;
  /** What arrived made an operation necessary, which waits in the outbox. */
  hasQueued: boolean;
}

export interface ClearedMessages {
  ids: string[];
  files: MediaRef[];
}

export function createSyncAccount(
  meId: string,
  e2ee: SyncAccount["e2ee"],
  now: () => number = Date.now,
): SyncAccount {
  return {
    ...{ meId, now, e2ee, heldChanges: new HeldChanges(), chatWatchers: new Map() },
    ...{ cleared: { ids: [], files: [] }, planChanges: 0, hasQueued: false },
  };
}
