import type { Clock } from "./clock";

/** The service's time, by which messages disappear. The phone's own clock may be hours off. */
export class ServerClock {
  private offset = 0;

  constructor(private readonly clock: Clock) {}

  now(): number {
    return this.clock.now() + this.offset;
  }

  /** The answer was half as long under way as the question and it together. */
  note(serverTime: string, askedAt?: number) {
    const time = Date.parse(serverTime);
    if (Number.isNaN(time)) return;
    const now = this.clock.now();
    const travelTime = askedAt === undefined ? 0 : Math.max(0, now - askedAt) / 2;
    this.offset = time + travelTime - now;
  }
}
