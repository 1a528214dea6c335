import type { Connection } from "../../../../../service/Connections";
import type { Service } from "../../../../../service/Service";
import type { SocketEvents } from "../../../../platform/contracts";
import type { Clock } from "../../../clock";
import type { Line } from "../Line";
import type { LineSocket } from "../Setting";
import type { SimulatedNetwork } from "./SimulatedNetwork";

export class SimulatedSocket implements LineSocket {
  private connection: Connection | null = null;
  private service: Service | null = null;
  private isCut = false;
  private readonly toService: Way;
  private readonly toPhone: Way;

  constructor(
    private readonly network: SimulatedNetwork,
    private readonly line: Line,
    private readonly events: SocketEvents,
  ) {
    line.sockets.add(this);
    this.toService = new Way(network, network.clock, () => !this.isCut);
    this.toPhone = new Way(network, line.clock, () => !this.isCut);
    this.toService.carry(() => this.knock());
  }

  send(text: string) {
    this.toService.carry(() => {
      if (!this.connection) return;
      this.network.onTraffic(this.line, `-> ${text}`);
      this.network.host.controls.receive(this.connection, text);
    });
  }

  close() {
    this.toService.carry(() => this.leave());
    this.line.sockets.delete(this);
  }

  /** Each end notices in its own time. */
  cut(noticedAfterMs: number) {
    if (this.isCut) return;
    this.isCut = true;
    this.line.sockets.delete(this);
    this.line.clock.setTimeout(() => this.events.onClose(), noticedAfterMs);
    this.network.clock.setTimeout(() => this.leave(), this.network.waitMs());
  }

  stall(ms: number) {
    this.toPhone.stall(ms);
  }

  private knock() {
    const { host } = this.network;
    if (this.line.isOffline || host.isDown) return this.cut(this.network.tripMs());
    const asker = host.service.admit({ token: this.line.token });
    const link = host.controls.misfortunes.around(asker, {
      send: (text) => this.toPhone.carry(() => this.receive(text)),
      close: () => {
        this.leave();
        this.toPhone.carry(() => this.cut(0));
      },
    });
    this.service = host.service;
    this.connection = host.service.connect(asker, link);
    this.toPhone.carry(() => this.events.onOpen());
  }

  private receive(text: string) {
    this.network.onTraffic(this.line, `<- ${text}`);
    this.events.onMessage(text);
  }

  private leave() {
    const { connection, service } = this;
    this.connection = null;
    // A service that was restarted has forgotten it.
    if (connection && service === this.network.host.service) service.disconnect(connection);
  }
}

/** One direction of a socket: nothing overtakes what was sent before it. */
class Way {
  private lastArrivalAt = 0;

  constructor(
    private readonly network: SimulatedNetwork,
    private readonly clock: Clock,
    private readonly isOpen: () => boolean,
  ) {}

  carry(arrive: () => void) {
    const now = this.network.clock.now(); // the phone's own may be set while this is under way
    this.lastArrivalAt = Math.max(this.lastArrivalAt, now + this.network.tripMs());
    this.clock.setTimeout(() => {
      if (this.isOpen()) arrive();
    }, this.lastArrivalAt - now);
  }

  stall(ms: number) {
    this.lastArrivalAt = Math.max(this.lastArrivalAt, this.network.clock.now()) + ms;
  }
}
