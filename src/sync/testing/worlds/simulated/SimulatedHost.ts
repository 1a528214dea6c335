import { setPasswordCost } from "../../../../../service/accounts/passwords";
import { Service } from "../../../../../service/Service";
import { Store } from "../../../../../service/store";
import { TestControls } from "../../../../../service/testControls";
import type { Clock } from "../../../clock";
import type { Host } from "../Setting";

export class SimulatedHost implements Host {
  readonly store: Store;
  service!: Service;
  controls!: TestControls;
  isDown = true;

  constructor(
    private readonly clock: Clock,
    private readonly pageSize: number,
    dataDir: string | null,
  ) {
    this.store = new Store(dataDir);
    setPasswordCost(2);
    this.start();
  }

  stop() {
    this.isDown = true;
  }

  start() {
    if (!this.isDown) return;
    this.isDown = false;
    this.service = new Service(this.store, () => this.clock.now());
    this.controls = new TestControls(this.service, (delayMs, work) => this.clock.setTimeout(work, delayMs));
    this.controls.flags({ pageSize: this.pageSize });
  }

  close() {
    this.store.close();
  }
}
