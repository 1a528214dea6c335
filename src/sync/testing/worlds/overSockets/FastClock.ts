import { type Clock, systemClock } from "../../../clock";

const SPEED = 10;

/** The machine's time, only faster: phones that would wait for a minute are through in seconds. */
export class FastClock implements Clock {
  private readonly startedAt = Date.now();

  now() {
    return this.startedAt + (Date.now() - this.startedAt) * SPEED;
  }

  random() {
    return Math.random();
  }

  setTimeout(run: () => void, delayMs: number) {
    return systemClock.setTimeout(run, delayMs / SPEED);
  }

  clearTimeout(timer: unknown) {
    systemClock.clearTimeout(timer);
  }

  nextTurn(run: () => void) {
    systemClock.nextTurn(run);
  }

  advance(ms: number) {
    return new Promise<void>((resolve) => this.setTimeout(resolve, ms));
  }
}
