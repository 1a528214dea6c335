import { join } from "node:path";
import { setApiUrl } from "../src/foundation/serverAddress";
import { FastClock } from "../src/sync/testing/worlds/overSockets/FastClock";
import { SocketHost } from "../src/sync/testing/worlds/overSockets/SocketHost";
import { SocketNetwork } from "../src/sync/testing/worlds/overSockets/SocketNetwork";
import { SeededRandom } from "../src/sync/testing/worlds/SeededRandom";
import { World } from "../src/sync/testing/worlds/World";
import { WorldRunner } from "../src/sync/testing/worlds/WorldRunner";
export async function main() {
  process.on("unhandledRejection", (e) => console.log("UNHANDLED", e));
  const first = Number(process.argv[2]);
  for (let seed = first; seed < first + 8; seed++) {
    const runner = new WorldRunner();
    const host = await SocketHost.start(join(runner.folder, "service"));
    await setApiUrl(host.url);
    const setting = { clock: new FastClock(), host, network: new SocketNetwork(host.url) };
    const world = new World(setting, new SeededRandom(seed), runner.folder);
    const t = Date.now();
    const { faults, story } = await runner.play(world);
    console.log(seed, Date.now() - t, faults);
    if (faults.length) console.log(story.join("\n"));
    runner.close();
  }
  process.exit();
}
