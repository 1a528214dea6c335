import type { Clock } from "../clock";

interface TestTimer {
  at: number;
  run: () => void;
}

/** Stands still until a test moves it. Every wait that is spread by chance takes the middle. */
export class TestClock implements Clock {
  private timers: TestTimer[] = [];

  constructor(private time = Date.UTC(2026, 0, 1)) {}

  now() {
    return this.time;
  }

  random() {
    return 0.5;
  }

  setTimeout(run: () => void, delayMs: number): TestTimer {
    const timer = { at: this.time + Math.max(0, delayMs), run };
    this.timers.push(timer);
    return timer;
  }

  clearTimeout(timer: unknown) {
    this.timers = this.timers.filter((one) => one !== timer);
  }

  nextTurn(run: () => void) {
    this.setTimeout(run, 0);
  }

  /** Runs what falls due, each at its own time and with all that follows from it. */
  async advance(ms: number) {
    const end = this.time + ms;
    await settled();
    for (let timer = this.nextUntil(end); timer; timer = this.nextUntil(end)) {
      this.clearTimeout(timer);
      this.time = Math.max(this.time, timer.at);
      timer.run();
      await settled();
    }
    this.time = end;
  }

  /** As when the phone corrects its clock. Timers keep their waits. */
  putBack(ms: number) {
    this.time -= ms;
    for (const timer of this.timers) timer.at -= ms;
  }

  private nextUntil(end: number): TestTimer | undefined {
    return this.timers.filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
  }
}

/** Until every promise that can go on has gone on. */
export function settled() {
  return new Promise<void>((resolve) => setImmediate(resolve));
}
