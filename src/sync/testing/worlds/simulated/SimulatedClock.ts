import type { Clock } from "../../../clock";
import { settled } from "../../TestClock";
import type { SeededRandom } from "../SeededRandom";

interface WorldTimer {
  at: number;
  run: () => void;
}

/** Jumps from one thing that happens to the next. All that follows from one comes before the next one. */
export class SimulatedClock implements Clock {
  private time: number;
  /** Earliest first; at the same time, in the order in which they were set. */
  private readonly timers: WorldTimer[] = [];

  constructor(
    startsAt: number,
    private readonly chance: SeededRandom,
  ) {
    this.time = startsAt;
  }

  now() {
    return this.time;
  }

  random() {
    return this.chance.next();
  }

  setTimeout(run: () => void, delayMs = 0): WorldTimer {
    const timer = { at: this.time + Math.max(0, Math.ceil(delayMs)), run };
    let place = this.timers.length;
    while (place > 0 && this.timers[place - 1].at > timer.at) place--;
    this.timers.splice(place, 0, timer);
    return timer;
  }

  clearTimeout(timer: unknown) {
    const place = this.timers.indexOf(timer as WorldTimer);
    if (place >= 0) this.timers.splice(place, 1);
  }

  nextTurn(run: () => void) {
    this.setTimeout(run);
  }

  async advance(ms: number) {
    const end = this.time + Math.ceil(ms);
    await settled();
    while (this.timers.length > 0 && this.timers[0].at <= end) {
      const timer = this.timers.shift()!;
      this.time = timer.at;
      timer.run();
      await settled();
    }
    this.time = end;
  }

  /** The encryption core and the REST client ask the machine for the time. Answers how to give the machine its own back. */
  takeOverMachine(): () => void {
    const { setTimeout, clearTimeout } = globalThis;
    const { now } = Date;
    const { timeout } = AbortSignal;
    Date.now = () => this.time;
    AbortSignal.timeout = (delayMs) => {
      const controller = new AbortController();
      this.setTimeout(() => controller.abort(new Error("Took too long")), delayMs);
      return controller.signal;
    };
    globalThis.setTimeout = ((run: () => void, delayMs?: number) =>
      this.setTimeout(run, delayMs)) as unknown as typeof setTimeout;
    globalThis.clearTimeout = ((timer: unknown) => this.clearTimeout(timer)) as typeof clearTimeout;
    return () => {
      Date.now = now;
      AbortSignal.timeout = timeout;
      Object.assign(globalThis, { setTimeout, clearTimeout });
    };
  }
}
