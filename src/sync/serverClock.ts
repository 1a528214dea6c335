import type { AppDatabase } from "../db/handle";
import { note, noted } from "../db/notes";
import type { Clock } from "./clock";

const STORED_AS = "serverClock.offset";
/** Answers differ by their way; only more than this is worth a write. */
const STORED_STEP_MS = 1000;
/** The time is asked for every few seconds. After a longer step the app slept, or somebody set the phone's clock. */
const LONGEST_STEP_MS = 30_000;

/** The service's time, by which messages disappear. The phone's own clock may be hours off. */
export class ServerClock {
  private offset: number;
  private storedOffset: number;
  private lastAskedAt: number;

  constructor(
    private readonly clock: Clock,
    private readonly db: AppDatabase,
  ) {
    this.storedOffset = Number(noted(db, STORED_AS)) || 0;
    this.lastAskedAt = clock.now();
    this.offset = this.storedOffset;
    this.doubt();
  }

  now(): number {
    const now = this.clock.now();
    if (now < this.lastAskedAt || now > this.lastAskedAt + LONGEST_STEP_MS) this.doubt();
    this.lastAskedAt = now;
    return now + this.offset;
  }

  /** The answer was half as long under way as the question and it together. */
  note(serverTime: string, askedAt?: number) {
    const time = Date.parse(serverTime);
    if (Number.isNaN(time)) return;
    const now = this.clock.now();
    const waited = askedAt === undefined ? 0 : now - askedAt;
    const travelTime = waited > 0 && waited < LONGEST_STEP_MS ? waited / 2 : 0;
    this.offset = time + travelTime - now;
    this.lastAskedAt = now;
    if (Math.abs(this.offset - this.storedOffset) > STORED_STEP_MS) this.store();
  }

  /** A clock that was behind may have been put right meanwhile. Too early, messages would be lost. */
  private doubt() {
    this.offset = Math.min(0, this.offset);
  }

  /** For the next start: its first sweep comes before the service's first answer. */
  private store() {
    this.storedOffset = this.offset;
    note(this.db, STORED_AS, String(this.offset));
  }
}
