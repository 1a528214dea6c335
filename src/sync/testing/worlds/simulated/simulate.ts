import { setRandomBytes } from "../../../../model/ids";
import type { SeededRandom } from "../SeededRandom";
import type { Setting } from "../Setting";
import { SimulatedClock } from "./SimulatedClock";
import { SimulatedHost } from "./SimulatedHost";
import { SimulatedNetwork } from "./SimulatedNetwork";

const FIRST_DAY = Date.UTC(2026, 0, 1);
/** Longer than any world lasts. Ids rise with time: within one process, later worlds need higher seeds. */
const APART_MS = 2 * 60 * 60 * 1000;

/** Everything at once and without waiting, and the same again for the same seed. */
export function simulate(
  seed: number,
  chance: SeededRandom,
  dataDir: string | null = null,
): Setting & { giveTimeBack(): void } {
  setRandomBytes((count) => chance.bytes(count));
  const clock = new SimulatedClock(FIRST_DAY + seed * APART_MS, chance);
  const host = new SimulatedHost(clock, chance.pick([3, 20, 200]), dataDir);
  const network = new SimulatedNetwork(clock, host, chance);
  const giveClockBack = clock.takeOverMachine();
  const { fetch } = globalThis;
  globalThis.fetch = network.fetch as typeof fetch;
  return {
    ...{ clock, host, network },
    giveTimeBack() {
      globalThis.fetch = fetch;
      giveClockBack();
    },
  };
}
