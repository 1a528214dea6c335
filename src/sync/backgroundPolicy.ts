import { appState } from "../platform/appState";
import { network } from "../platform/network";
import type { CallsInConnection } from "./connectionParts";
import { flushDrafts } from "./drafts";
import type { SyncEngine } from "./engine";
import type { SocketTransport } from "./transport";

export const CLOSES_IN_BACKGROUND = appState.losesNetworkInBackground;
export const watchLooking = appState.onLooking;

export function appActive(): boolean {
  return appState.current() === "active";
}

type Transport = Pick<SocketTransport, "state" | "connect" | "close" | "reconnectNow">;
type Engine = Pick<SyncEngine, "meId" | "setPresence" | "sweepExpired">;

/** Opens and closes the socket as the person comes and goes. Answers how to stop that. */
export function followApp(engine: Engine, transport: Transport, calls?: CallsInConnection): () => void {
  /** The app went away while a call was ringing: the socket may be the only one to tell when that ends. */
  let isHeldForRing = false;
  const isJoined = () => calls?.isJoined() ?? false;
  const isRinging = () => calls?.ringsFor(engine.meId) ?? false;

  const stops = [
    appState.onChange((phase) => {
      if (phase === "active") comeBack();
      if (phase === "background") goAway();
    }),
    calls?.onChange(() => {
      if (!isHeldForRing || isJoined() || isRinging()) return;
      isHeldForRing = false;
      if (CLOSES_IN_BACKGROUND && !appActive()) transport.close();
    }),
    watchLooking((isLooking) => engine.setPresence(isLooking ? "active" : "background")),
    network.onConnected(() => {
      if (appActive() && transport.state !== "open") transport.reconnectNow();
    }),
  ];
  return () => {
    for (const stop of stops) stop?.();
  };

  function comeBack() {
    isHeldForRing = false;
    engine.sweepExpired();
    transport.connect();
    engine.setPresence("active");
  }

  function goAway() {
    engine.setPresence("background");
    isHeldForRing = !isJoined() && isRinging();
    if (CLOSES_IN_BACKGROUND && !isJoined() && !isHeldForRing) transport.close();
    flushDrafts();
  }
}
