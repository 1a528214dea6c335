import { eq } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { kv } from "../db/schema/queues";
import type { Clock } from "./clock";

const STORED_AS = "serverClock.offset";
/** Answers differ by their way; only more than this is worth a write. */
const STORED_STEP_MS = 1000;

/** The service's time, by which messages disappear. The phone's own clock may be hours off. */
export class ServerClock {
  private offset: number;
  private storedOffset: number;

  constructor(
    private readonly clock: Clock,
    private readonly db: AppDatabase,
  ) {
    const stored = db.select({ value: kv.value }).from(kv).where(eq(kv.key, STORED_AS)).get();
    this.storedOffset = Number(stored?.value) || 0;
    // A clock that was behind may have been put right meanwhile. Too early, messages would be lost.
    this.offset = Math.min(0, this.storedOffset);
  }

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
    if (Math.abs(this.offset - this.storedOffset) > STORED_STEP_MS) this.store();
  }

  /** For the next start: its first sweep comes before the service's first answer. */
  private store() {
    this.storedOffset = this.offset;
    const row = { key: STORED_AS, value: String(this.offset) };
    this.db.insert(kv).values(row).onConflictDoUpdate({ target: kv.key, set: row }).run();
  }
}
