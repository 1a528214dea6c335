import * as core from "../crypto/core";
import { db } from "../db/connection";
import { APP_VERSION } from "../foundation/config";
import { api } from "../foundation/endpoints";
import { usePrefsStore } from "../foundation/prefs";
import { apiUrl } from "../foundation/serverAddress";
import { sockets } from "../platform/sockets";
import { appActive, CLOSES_IN_BACKGROUND, followApp } from "./backgroundPolicy";
import { systemClock } from "./clock";
import type { ConnectionParts } from "./connectionParts";
import { useConnectionStore, useUpdateStore } from "./connectionStore";
import type { Log, SyncDependencies } from "./dependencies";
import { useDraftStore } from "./drafts";
import { SyncEngine } from "./engine";
import { setEngineInUse } from "./engineInUse";
import { usePresenceStore } from "./presence";
import { resealScheduledSoon } from "./scheduled";
import { SocketTransport } from "./transport";
import { useTypingStore } from "./typing";
import { useUploadStore } from "./uploadProgress";
import { requestOver, wiringOf } from "./wiring";

const TRIM_AFTER_START_MS = 10_000;
const CONNECT_TIMEOUT_MS = 20_000;
const BACKGROUND_CONNECT_TIMEOUT_MS = 15_000;

/** Frames hold what people write: nothing of the connection goes into a log. */
const log: Log = () => {};

let parts: ConnectionParts = {};
let running: { engine: SyncEngine; transport: SocketTransport; detach: (() => void)[] } | null = null;

/** Once, before the first engine starts. */
export function setConnectionParts(given: ConnectionParts) {
  parts = given;
}

/** Everything that the signed-in account's connection consists of is put together here. */
export function startEngine({ token, meId }: { token: string; meId: string }): SyncEngine {
  stopEngine();
  const transport = new SocketTransport({
    url: `${apiUrl().replace(/^http/i, "ws")}/v1/ws`,
    token,
    clock: systemClock,
    openSocket: sockets.open,
    ticket: sockets.sendHeaders ? undefined : async () => (await api.auth.socketTicket(token)).ticket,
    onSuspectAuth: parts.onSuspectAuth,
    log,
  });
  const engine = new SyncEngine(dependenciesOf(transport, meId));
  const detach: (() => void)[] = [];
  running = { engine, transport, detach };
  setEngineInUse(engine);

  core.bindE2ee({ db, request: requestOver(transport, api), log, stickers: parts.stickers });
  parts.sweepStagedFiles?.(db);
  engine.start();
  const phone = { db, meId, log, forgetMedia: parts.forgetMedia };
  for (const attach of parts.attach ?? []) detach.push(attach(transport, phone));

  const trimming = systemClock.setTimeout(
    () => parts.trimMediaCache?.(usePrefsStore.getState().mediaKeepBytes),
    TRIM_AFTER_START_MS,
  );
  detach.push(() => systemClock.clearTimeout(trimming));

  useDraftStore.getState().hydrate(db);
  usePrefsStore.getState().hydrate(db);
  for (const hydrate of parts.hydrate ?? []) hydrate(db);

  detach.push(followApp(engine, transport, parts.calls), backUpStickers());
  return engine;
}

export function stopEngine() {
  const { engine, detach } = running ?? {};
  for (const stop of detach ?? []) stop();
  core.bindE2ee(null);
  engine?.stop();
  running = null;
  setEngineInUse(null);
  parts.calls?.reset();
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
  const { transport } = currentRun();
  const wasAway = !appActive() && transport.state !== "open";
  try {
    await whenConnected(timeoutMs);
    return await work();
  } finally {
    const isCurrent = running?.transport === transport;
    const isNeeded = appActive() || parts.calls?.isJoined();
    if (CLOSES_IN_BACKGROUND && wasAway && isCurrent && !isNeeded) transport.close();
  }
}

function currentRun() {
  if (!running) throw new Error("Sync engine is not running");
  return running;
}

function dependenciesOf(transport: SocketTransport, meId: string): SyncDependencies {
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

    onMemberAdded: (conversationId) => resealScheduledSoon(conversationId, () => {}),
    onSynced: () => {
      wiring.onSynced();
      parts.onSynced?.();
    },
  };
}

function backUpStickers() {
  return usePrefsStore.subscribe((now, before) => {
    const isSame = now.myStickers === before.myStickers && now.goneStickers === before.goneStickers;
    if (!isSame) core.scheduleBackup();
  });
}
