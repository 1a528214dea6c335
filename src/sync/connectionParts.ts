import type { StickerBackup } from "../crypto/binding";
import type { AppDatabase } from "../db/handle";
import type { Log, SyncDependencies, SyncTransport } from "./dependencies";

/** What the connection needs of subjects that stand above this folder. */
export interface ConnectionParts extends PassedToEngine {
  calls: CallsInConnection;
  stickers: StickerBackup | undefined;
  /** The account was set up anew elsewhere. May come often. */
  onStaleKeys(): void;
  /** They follow the connection beside the engine, in this order, and answer how to stop that. */
  attach: ((transport: SyncTransport, phone: AttachedPhone) => () => void)[];
  /** Stores that load what the account's database has for them. */
  hydrate: ((db: AppDatabase) => void)[];
  /** Deletes files staged for uploads that no longer wait. */
  sweepStagedFiles(db: AppDatabase): void;
  trimMediaCache(maxBytes: number): void;
  /** The service keeps refusing this device. */
  onSuspectAuth(): void;
}

type PassedToEngine = Pick<
  SyncDependencies,
  | "onCallState"
  | "onCallsSnapshot"
  | "onMeUpdated"
  | "onMomentReacted"
  | "onRefused"
  | "onSynced"
  | "onMessageGone"
  | "onConversationGone"
  | "uploadFile"
  | "fileExists"
  | "releaseFile"
  | "compressFile"
  | "sealFile"
  | "makeThumb"
  | "keepOpened"
  | "stageOpened"
  | "forgetMedia"
  | "sweepViewOnce"
>;

export interface AttachedPhone {
  db: AppDatabase;
  meId: string;
  log: Log;
  forgetMedia: SyncDependencies["forgetMedia"];
}

/** A call needs the socket, also while the app is in the background. */
export interface CallsInConnection {
  isJoined(): boolean;
  ringsFor(userId: string): boolean;
  onChange(listener: () => void): () => void;
  reset(): void;
}
