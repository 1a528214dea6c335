import { ApiError } from "../../foundation/api";
import type { ConnectionParts } from "../connectionParts";
import type { SyncDependencies } from "../dependencies";

type Given = "db" | "transport" | "clock" | "meId" | "e2ee";

/** All that an engine needs. What a test doesn't give comes from a phone without files, which no request gets off. */
export function testDependencies(
  given: Pick<SyncDependencies, Given> & Partial<SyncDependencies>,
): SyncDependencies {
  return { ...standIns, ...given };
}

const standIns: Omit<SyncDependencies, Given> = {
  appVersion: "1.7.0",
  appActive: () => true,
  log() {},

  seal: async (frame) => frame,
  restSend: isUnreachable,
  fetchHistory: isUnreachable,
  fetchPlans: isUnreachable,

  uploadFile: isUnreachable,
  onUploadProgress() {},
  fileExists: () => true,
  releaseFile() {},
  compressFile: async () => null,
  sealsMedia: async () => false,
  sealFile: () => Promise.reject(new Error("There are no files here")),
  makeThumb: async () => null,
  keepOpened() {},
  stageOpened: () => null,
  forgetMedia() {},
  sweepViewOnce: () => [],

  onState() {},
  onTyping() {},
  onPresence() {},
  onCallState() {},
  onCallsSnapshot() {},
  onMeUpdated() {},
  onMomentReacted() {},
  onKeyShares() {},
  onKeyRequests() {},
  onSynced() {},
  onUpgradeRequired() {},
  onMessageGone() {},
  onMemberAdded() {},
  onConversationGone() {},
  onRefused() {},
  onMarksChanged() {},
};

/** The same for a whole connection. */
export const testConnectionParts: ConnectionParts = {
  ...standIns,
  calls: { isJoined: () => false, ringsFor: () => false, onChange: () => () => {}, reset() {} },
  stickers: undefined,
  attach: [],
  hydrate: [],
  sweepStagedFiles() {},
  trimMediaCache() {},
  onSuspectAuth() {},
  onStaleKeys() {},
};

function isUnreachable() {
  return Promise.reject(new ApiError(0, "network", "Could not reach the server"));
}
