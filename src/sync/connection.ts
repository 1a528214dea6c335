import * as core from "../crypto/core";
import { db } from "../db/connection";
import { APP_VERSION } from "../foundation/config";
import { api } from "../foundation/endpoints";
import { usePrefsStore } from "../foundation/prefs";
import { apiUrl, isApiUrlKnown, loadApiUrl } from "../foundation/serverAddress";
import { sockets } from "../platform/sockets";
import { appActive, BackgroundPolicy } from "./backgroundPolicy";
import { systemClock } from "./clock";
import type { ConnectionParts } from "./connectionParts";
import { useConnectionStore, useUpdateStore } from "./connectionStore";
import type { Log, SyncDependencies } from "./dependencies";
import { useDraftStore } from "./drafts";
import { SyncEngine } from "./engine";
import { setEngineInUse } from "./engineInUse";
import { resealScheduled, watchScheduled } from "./outgoing/scheduled";
import { usePresenceStore } from "./presence";
import { SocketTransport } from "./transport";
import { useTypingStore } from "./typing";
import { useUploadStore } from "./uploadProgress";
import { requestOver, wiringOf } from "./wiring";

const TRIM_AFTER_START_MS = 10_000;
const CONNECT_TIMEOUT_MS = 20_000;
const BACKGROUND_CONNECT_TIMEOUT_MS = 15_000;

/** Frames hold what people write: nothing of the connection goes into a log. */
const log: Log = () => {};

interface Run {
  engine: SyncEngine;
  transport: SocketTransport;
  policy: BackgroundPolicy;
  detach: (() => void)[];
}

let given: ConnectionParts | null = null;
let running: Run | null = null;

/** Once, before the first engine starts. */
export function setConnectionParts(parts: ConnectionParts) {
  given = parts;
}

/** Everything that the signed-in account's connection consists of is put together here. */
export function startEngine({ token, meId }: { token: string; meId: string }): SyncEngine {
  stopEngine();
  if (!given) throw new Error("The connection has no parts yet");
  const parts = given;
  const transport = new SocketTransport({
    url: socketUrl,
    token,
    clock: systemClock,
    openSocket: sockets.open,
    ticket: sockets.sendHeaders ? undefined : async () => (await api.auth.socketTicket(token)).ticket,
    onSuspectAuth: parts.onSuspectAuth,
    isUrgent: parts.calls.isJoined,
    log,
  });
  const engine = new SyncEngine(dependenciesOf(parts, transport, meId));
  const policy = new BackgroundPolicy({ engine, transport, calls: parts.calls, clock: systemClock });
  const detach: (() => void)[] = [];
  running = { engine, transport, policy, detach };
  setEngineInUse(engine);

  const { stickers, onStaleKeys } = parts;
  core.bindE2ee({ db, request: requestOver(transport, api), log, stickers, onStaleKeys });
  parts.sweepStagedFiles(db);
  engine.start();
  const phone = { db, meId, log, forgetMedia: parts.forgetMedia };
  for (const attach of parts.attach) detach.push(attach(transport, phone));

  const trimming = systemClock.setTimeout(
    () => parts.trimMediaCache(usePrefsStore.getState().mediaKeepBytes),
    TRIM_AFTER_START_MS,
  );
  detach.push(() => systemClock.clearTimeout(trimming));

  useDraftStore.getState().hydrate(db);
  usePrefsStore.getState().hydrate(db);
  for (const hydrate of parts.hydrate) hydrate(db);

  detach.push(policy.follow(), backUpStickers(), watchScheduled());
  return engine;
}

export function stopEngine() {
  const { engine, detach } = running ?? {};
  for (const stop of detach ?? []) stop();
  core.bindE2ee(null);
  engine?.stop();
  running = null;
  setEngineInUse(null);
  given?.calls.reset();
}

export function isConnected(): boolean {
  return running?.transport.state === "open";
}

/** Asks for the socket and waits until it is open. */
export async function whenConnected(timeoutMs = CONNECT_TIMEOUT_MS): Promise<void> {
  const { transport } = currentRun();
  transport.connect();
  await transport.whenOpen(timeoutMs);
}

/** For work in the background, where the socket is closed: it closes again afterwards, unless it is needed now. */
export async function whileConnected<Result>(
  work: () => Promise<Result>,
  timeoutMs = BACKGROUND_CONNECT_TIMEOUT_MS,
): Promise<Result> {
  const { transport, policy } = currentRun();
  const wasAway = !appActive() && (transport.state !== "open" || policy.isLeaving);
  policy.stay();
  try {
    await whenConnected(timeoutMs);
    return await work();
  } finally {
    const isCurrent = running?.transport === transport;
    if (wasAway && isCurrent && !appActive()) policy.leave();
  }
}

/** Once the stored address could be read, the next connection goes there. */
function socketUrl() {
  if (!isApiUrlKnown()) void loadApiUrl();
  return `${apiUrl().replace(/^http/i, "ws")}/v1/ws`;
}

function currentRun() {
  if (!running) throw new Error("Sync engine is not running");
  return running;
}

function dependenciesOf(parts: ConnectionParts, transport: SocketTransport, meId: string): SyncDependencies {
  const wiring = wiringOf(core, api, db);
  return {
    ...parts,
    ...wiring,
    ...{ db, transport, clock: systemClock, meId, appVersion: APP_VERSION, appActive, log },

    onState: useConnectionStore.getState().setState,
    onTyping: useTypingStore.getState().set,
    onPresence: usePresenceStore.getState().apply,
    onUploadProgress: useUploadStore.getState().set,
    onUpgradeRequired: useUpdateStore.getState().require,

    onMemberAdded: () => void resealScheduled(), // what is due now can't wait for the next look
    onSynced: () => {
      wiring.onSynced();
      parts.onSynced();
    },
  };
}

function backUpStickers() {
  return usePrefsStore.subscribe((now, before) => {
    const isSame = now.myStickers === before.myStickers && now.goneStickers === before.goneStickers;
    if (!isSame) core.scheduleBackup();
  });
}
