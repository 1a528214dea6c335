import type { Service } from "../../../../service/Service";
import type { Store } from "../../../../service/store";
import type { TestControls } from "../../../../service/testControls";
import type { SocketEvents } from "../../../platform/contracts";
import type { Clock } from "../../clock";
import type { Log, SyncDependencies } from "../../dependencies";
import type { Line } from "./Line";

/** The time in which a world lives, the service, and what lies between that and the phones. */
export interface Setting {
  clock: Clock & {
    /** Lets so much happen as falls into that time. */
    advance(ms: number): Promise<void>;
  };
  host: Host;
  network: Network;
  /** For all that phones would log. */
  log?: Log;
  /** Breaks the engine on purpose, to see that it shows. */
  sabotage?: (dependencies: SyncDependencies) => SyncDependencies;
}

/** The machine that the service runs on. What is stored there outlives the service. */
export interface Host {
  readonly isDown: boolean;
  readonly service: Service;
  readonly controls: TestControls;
  readonly store: Store;
  stop(): void;
  start(): void | Promise<void>;
  close(): void | Promise<void>;
}

export interface Network {
  /** On bad days, some answers take long. */
  isTroubled?: boolean;
  /** How often the service was lost. What it had still answered went with it. */
  lifetimes?: number;
  /** Hears what reaches whom. */
  onTraffic: (line: Line, what: string) => void;
  open(line: Line, events: SocketEvents): LineSocket;
  request<Answer>(line: Line, route: string, request?: Request): Promise<Answer>;
}

export interface Request {
  body?: unknown;
  headers?: Record<string, string>;
}

/** Both ways, frames arrive once and in order, until the socket is cut. */
export interface LineSocket {
  send(text: string): void;
  close(): void;
  /** What is under way is lost, in both directions. */
  cut(noticedAfterMs: number): void;
  /** Whatever the service says next comes so much later. */
  stall(ms: number): void;
}
