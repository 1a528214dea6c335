import type { ServerFrame } from "../../model/serverFrames";
import type { Log } from "../dependencies";

/** A listener that answers a promise holds up the listeners and the frames after it. */
export type FrameListener = (frame: ServerFrame) => void | Promise<void>;

/**
 * Hands each frame to every listener in turn before the next frame. That order counts: one listener stores a
 * moment, the next one stores its key beside it.
 */
export class FrameQueue {
  private readonly listeners = new Set<FrameListener>();
  private waiting: ServerFrame[] = [];
  private isBusy = false;

  constructor(private readonly log: Log) {}

  listen(listener: FrameListener) {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }

  push(frame: ServerFrame) {
    this.waiting.push(frame);
    if (!this.isBusy) void this.work();
  }

  /** What a lost connection had still brought is sent again on the next one. */
  clear() {
    this.waiting = [];
  }

  private async work() {
    this.isBusy = true;
    for (let frame = this.waiting.shift(); frame; frame = this.waiting.shift()) {
      for (const listener of this.listeners) {
        try {
          const handling = listener(frame);
          // Without a wait the frame is handled before its socket's event ends.
          if (handling) await handling;
        } catch (error) {
          this.log("frame listener failed", error);
        }
      }
    }
    this.isBusy = false;
  }
}
