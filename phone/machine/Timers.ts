type Timer = ReturnType<typeof setTimeout>;

/** Phones and service share one thread. However long it stands still, a timer counts no more than this of it. */
const LONGEST_STEP_MS = 1000;

/** The script's timers. Android lets none of them go off unless the app is in front. */
export class Timers {
  private readonly running = new Map<number, Timer>();
  private readonly due = new Map<number, () => void>();
  private isResting = true;
  private count = 0;

  constructor(private readonly run: (task: () => void) => void) {}

  set(task: () => void, ms = 0, isRepeated = false): number {
    const id = ++this.count;
    const goOff = () => {
      if (!this.running.has(id)) return;
      if (this.isResting) {
        this.due.set(id, goOff);
        return;
      }
      if (isRepeated) this.start(id, goOff, ms);
      else this.running.delete(id);
      this.run(task);
    };
    this.start(id, goOff, ms);
    return id;
  }

  clear(id: number) {
    clearTimeout(this.running.get(id));
    this.running.delete(id);
    this.due.delete(id);
  }

  rest() {
    this.isResting = true;
  }

  goOn() {
    this.isResting = false;
    for (const goOff of this.due.values()) setImmediate(goOff);
    this.due.clear();
  }

  end() {
    for (const id of this.running.keys()) this.clear(id);
  }

  /**
   * After a moment in which the machine stood still, phones hear first of what came meanwhile: an answer, or a finger
   * that was lifted. Node would have all timers go off before.
   */
  private start(id: number, goOff: () => void, ms: number) {
    const step = Math.min(ms, LONGEST_STEP_MS);
    const next = () => (ms > step ? this.start(id, goOff, ms - step) : setImmediate(goOff));
    this.running.set(id, setTimeout(next, step));
  }
}
