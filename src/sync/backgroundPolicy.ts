import { appState } from "../platform/appState";
import { network } from "../platform/network";
import type { Clock, Timer } from "./clock";
import type { CallsInConnection } from "./connectionParts";
import { flushDrafts } from "./drafts";
import type { SyncEngine } from "./engine";
import type { SocketTransport } from "./transport";

export const CLOSES_IN_BACKGROUND = appState.losesNetworkInBackground;
export const watchLooking = appState.onLooking;

/** What was just done must not wait until the app is opened again, but a dead network must not keep the phone awake. */
const LONGEST_STAY_MS = 10_000;

export function appActive(): boolean {
  return appState.current() === "active";
}

interface Followed {
  engine: Pick<SyncEngine, "meId" | "setPresence" | "sweepExpired" | "onceDelivered" | "retryNow">;
  transport: Pick<SocketTransport, "state" | "connect" | "close" | "reconnectNow" | "onFrame">;
  calls: CallsInConnection;
  clock: Clock;
}

/** Opens and closes the socket as the person comes and goes. */
export class BackgroundPolicy {
  /** The app went away while a call was ringing: the socket may be the only one to tell when that ends. */
  private isHeldForRing = false;
  /** The socket closes as soon as everything is sent. */
  private leaving: { until: number; timer: Timer } | null = null;

  constructor(private readonly followed: Followed) {}

  /** Answers how to stop that. */
  follow(): () => void {
    const { engine, transport, calls, clock } = this.followed;
    const stops = [
      appState.onChange((phase) => {
        if (phase === "active") this.comeBack();
        if (phase === "background") this.goAway();
      }),
      calls.onChange(() => {
        if (!this.isHeldForRing || calls.isJoined() || calls.ringsFor(engine.meId)) return;
        this.isHeldForRing = false;
        if (!appActive()) this.leave();
      }),
      transport.onFrame(() => {
        // Android lets no timer go off in the background, but what arrives still wakes the app.
        if (this.leaving && clock.now() >= this.leaving.until) this.hangUp();
      }),
      watchLooking((isLooking) => engine.setPresence(isLooking ? "active" : "background")),
      network.onChange((isConnected, isSame) => {
        if (isSame && transport.state === "connecting" && appActive()) return; // it would begin anew each time
        const isOpen = transport.state === "open";
        // A socket that lost its network still seems open, until a ping has waited for its answer.
        if (isConnected ? appActive() && !isOpen : isOpen) transport.reconnectNow();
        else if (isConnected && !isOpen) engine.retryNow(); // messages need no socket
      }),
    ];
    return () => {
      this.stay();
      for (const stop of stops) stop();
    };
  }

  /** True while the socket is only open for what is still on its way. */
  get isLeaving(): boolean {
    return this.leaving !== null;
  }

  leave() {
    if (!CLOSES_IN_BACKGROUND) return;
    this.stay();
    const { engine, clock } = this.followed;
    const leaving = {
      until: clock.now() + LONGEST_STAY_MS,
      timer: clock.setTimeout(() => this.hangUp(), LONGEST_STAY_MS),
    };
    this.leaving = leaving;
    engine.onceDelivered(() => {
      if (this.leaving === leaving) this.hangUp();
    });
  }

  stay() {
    this.followed.clock.clearTimeout(this.leaving?.timer);
    this.leaving = null;
  }

  private comeBack() {
    const { engine, transport, clock } = this.followed;
    this.isHeldForRing = false;
    // Timers may stand still in the background, and nobody knows what became of the socket since.
    if (this.leaving && clock.now() >= this.leaving.until) transport.close();
    this.stay();
    engine.sweepExpired();
    transport.connect();
    engine.setPresence("active");
  }

  private goAway() {
    const { engine, transport, calls } = this.followed;
    engine.setPresence("background");
    this.isHeldForRing = !calls.isJoined() && calls.ringsFor(engine.meId);
    this.leave();
    flushDrafts();
    if (transport.state === "closed") engine.retryNow(); // no socket will come to take what waits
  }

  private hangUp() {
    this.stay();
    if (!this.followed.calls.isJoined() && !this.isHeldForRing) this.followed.transport.close();
  }
}
