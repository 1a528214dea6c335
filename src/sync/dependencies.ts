import type { MediaRef } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import type { UploadSpec } from "../db/schema/queues";
import type { HistoryPage } from "../foundation/endpoints";
import type { PublicUser } from "../model/account";
import type { CallState } from "../model/callState";
import type { ClientFrame, SendMessageInput } from "../model/clientFrames";
import type { PendingKeyRequest, PendingShare } from "../model/keys";
import type { BlobView } from "../model/media";
import type { PlansResponse } from "../model/plans";
import type { ServerFrame } from "../model/serverFrames";
import type { MessageView, PresenceView } from "../model/views";
import type { SyncAccount } from "./account";
import type { Clock } from "./clock";

export type EngineState = "offline" | "connecting" | "syncing" | "synced";
export type TransportState = "closed" | "connecting" | "open";
export type OkFrame = Extract<ServerFrame, { type: "ok" }>;
export type Log = (text: string, detail?: unknown) => void;
export type RefusedOperation = "delete" | "edit" | "reaction";
/** From 0 to 1. */
export type OnProgress = (fraction: number) => void;

/** The connection to the service, as the engine sees it. */
export interface SyncTransport {
  readonly state: TransportState;
  connect(): void;
  close(): void;
  /** False when the socket is not open; nothing is sent then. */
  send(frame: ClientFrame): boolean;
  /** Resolves with the service's "ok", rejects with a `TransportError`. */
  request(frame: ClientFrame, timeoutMs?: number): Promise<OkFrame>;
  onFrame(listener: (frame: ServerFrame) => void): () => void;
  onState(listener: (state: TransportState) => void): () => void;
}

/**
 * All that the engine needs from outside. Nothing may be left out: a forgotten member would cost people a feature
 * without a word. Tests that look at one subject have the others filled in.
 */
export interface SyncDependencies extends SyncCallbacks, UploadServices {
  db: AppDatabase;
  transport: SyncTransport;
  clock: Clock;
  meId: string;
  appVersion: string;
  /** The part of the encryption core that opens what arrives. */
  e2ee: SyncAccount["e2ee"];

  /** Lowest `seq` first. */
  fetchHistory(conversationId: string, beforeSeq: number | null, limit: number): Promise<HistoryPage>;
  fetchPlans(conversationId: string): Promise<PlansResponse>;
  /** The other road for a message that the socket keeps losing. */
  restSend(
    message: SendMessageInput,
  ): Promise<Pick<MessageView, "seq" | "createdAt"> & Partial<Pick<MessageView, "expiresAt">>>;
  /** Makes a frame ready to leave the phone. */
  seal(frame: ClientFrame): Promise<ClientFrame>;
  /** Drops the local copies of files whose message is gone. */
  forgetMedia(media: MediaRef[]): void;
  /** Empties view-once messages that are over; answers their files. */
  sweepViewOnce(serverNow: number): MediaRef[];
  appActive(): boolean;
  log: Log;
}

interface SyncCallbacks {
  onState(state: EngineState): void;
  onTyping(conversationId: string, userId: string, isTyping: boolean): void;
  /** With `replaceAll` nobody else is known to be online. */
  onPresence(presence: PresenceView[], replaceAll: boolean): void;
  onCallState(call: CallState): void;
  onCallsSnapshot(calls: CallState[]): void;
  onMeUpdated(me: PublicUser): void;
  onMomentReacted(userId: string, emoji: string): void;
  onKeyShares(shares: PendingShare[]): void;
  onKeyRequests(requests: PendingKeyRequest[]): void;
  onSynced(): void;
  /** The service no longer speaks with this version of the app. */
  onUpgradeRequired(message: string): void;
  /** The message was deleted, has expired or was cleared away. */
  onMessageGone(messageId: string): void;
  /** Somebody other than this user joined. */
  onMemberAdded(conversationId: string): void;
  /** This user left, or blocked the other person of a direct chat. */
  onConversationGone(conversationId: string): void;
  /** The service refused it for good, and what it had changed here was undone. */
  onRefused(operation: RefusedOperation): void;
  /** Stars or hidden marks have to reach the key backup. */
  onMarksChanged(): void;
}

/** What the upload queue needs. Addresses of files are staged references throughout. */
interface UploadServices {
  uploadFile(spec: UploadSpec, onProgress: OnProgress): Promise<BlobView>;
  /** Null ends the showing. */
  onUploadProgress(uploadId: string, fraction: number | null): void;
  fileExists(uri: string): boolean;
  releaseFile(uri: string): void;
  /** Null when there is nothing to gain. */
  compressFile(uri: string, uploadId: string, onProgress: OnProgress): Promise<string | null>;
  sealsMedia(conversationId: string): Promise<boolean>;
  sealFile(uri: string, name: string, onProgress?: OnProgress): Promise<SealedUpload>;
  /** Null when no picture can be made of it. */
  makeThumb(uri: string): Promise<{ uri: string; width: number; height: number } | null>;
  /** Keeps the plain file, so that the sender never downloads his own. */
  keepOpened(blobId: string, mime: string, uri: string): void | Promise<void>;
  /** Lays the plain files ready for another upload. Null unless all of them were kept. */
  stageOpened(files: MediaRef[]): string[] | null;
}

export interface SealedUpload {
  uri: string;
  key: string;
  nonce: string;
  /** Of the plain file, in bytes. */
  size: number;
}

/** What the engine hands to the modules that carry out the user's operations. */
export interface SyncContext extends SyncDependencies {
  account: SyncAccount;
  /** Started after every transaction that queued an operation. */
  outbox: { drain(): Promise<void> };
  /** Asked after every wait: a stopped engine writes nothing more. */
  isStopped(): boolean;
}
