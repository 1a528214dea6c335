import type { Clock } from "../../clock";
import type { LineSocket } from "./Setting";

/** Where one run of an app meets the network. */
export class Line {
  isOffline = false;
  readonly sockets = new Set<LineSocket>();

  constructor(
    readonly phoneName: string,
    readonly token: string,
    /** Stands still once the app has ended: whatever arrives then finds nobody. */
    readonly clock: Clock,
  ) {}

  goOffline(ms: number) {
    this.isOffline = true;
    this.cut(0);
    this.clock.setTimeout(() => {
      this.isOffline = false;
    }, ms);
  }

  cut(noticedAfterMs: number) {
    for (const socket of [...this.sockets]) socket.cut(noticedAfterMs);
  }
}
