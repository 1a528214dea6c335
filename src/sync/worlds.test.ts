import { execFile } from "node:child_process";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterAll, expect, test } from "vitest";
import { setApiUrl } from "../foundation/serverAddress";
import type { ClientFrame } from "../model/clientFrames";
import { uuidv7 } from "../model/ids";
import type { SyncDependencies } from "./dependencies";
import { FastClock } from "./testing/worlds/overSockets/FastClock";
import { SocketHost } from "./testing/worlds/overSockets/SocketHost";
import { SocketNetwork } from "./testing/worlds/overSockets/SocketNetwork";
import { SeededRandom } from "./testing/worlds/SeededRandom";
import { World } from "./testing/worlds/World";
import { WorldRunner } from "./testing/worlds/WorldRunner";

const MINUTE_MS = 60_000;
/** Everything takes its time there. */
const SOCKET_STEPS = 30;
/** New worlds find what nobody has just broken. That is welcome on one's own machine, but must not hold up a landing. */
const anySeed = (fixed: number) => (process.env.CI ? fixed : Math.floor(Math.random() * 1_000_000));
const runner = new WorldRunner();
afterAll(() => runner.close());

test.each([
  ["the same each time", 1],
  ["new ones", anySeed(501)],
])("five hundred random worlds come out well: %s", { timeout: 10 * MINUTE_MS }, async (_, first) => {
  const args = ["scripts/run.mjs", "src/sync/testing/worlds/soak.ts", "500", String(first)];
  const { stdout } = await promisify(execFile)(process.execPath, args).catch((failed) => failed);
  expect(stdout, stdout).toMatch(/500 worlds from seed \d+ .* 0 failed/);
  expect(stdout, stdout).not.toContain("Never came up");
});

test.each<[string, (dependencies: SyncDependencies) => Partial<SyncDependencies>]>([
  [
    "a message gets a new id each time it is sent",
    ({ seal }) => ({
      seal: async (frame) => {
        const sealed = (await seal?.(frame)) ?? frame;
        return sealed.type === "message.send" ? { ...sealed, id: uuidv7() } : sealed;
      },
    }),
  ],
  [
    "history comes without reactions",
    ({ fetchHistory }) => ({
      fetchHistory: async (...page) => ({ ...(await fetchHistory!(...page)), reactions: [] }),
    }),
  ],
  [
    "a chat's plans come without expenses",
    ({ fetchPlans }) => ({
      fetchPlans: async (chat) => ({ ...(await fetchPlans(chat)), expenses: [] }),
    }),
  ],
  [
    "a change to a plan takes back what others have just changed in it",
    ({ seal }) => ({
      seal: async (frame) => ({ ...((await seal?.(frame)) ?? frame), changes: undefined }) as ClientFrame,
    }),
  ],
])("worlds show it when %s", { timeout: 5 * MINUTE_MS }, async (_, change) => {
  const sabotage = (dependencies: SyncDependencies) => ({ ...dependencies, ...change(dependencies) });
  for (let seed = 1; seed <= 200; seed++) {
    const { faults } = await runner.run(seed, { sabotage });
    if (faults.length > 0) return;
  }
  expect.fail("Nobody noticed");
});

test("a world over real sockets comes out well", { timeout: 5 * MINUTE_MS }, async () => {
  const seed = anySeed(1);
  const host = await SocketHost.start(join(runner.folder, "service"));
  await setApiUrl(host.url);
  const setting = { clock: new FastClock(), host, network: new SocketNetwork(host.url) };
  const world = new World(setting, new SeededRandom(seed), runner.folder);
  const { faults, story } = await runner.play(world, SOCKET_STEPS, false);
  expect(faults, [`Seed ${seed}`, ...story].join("\n")).toEqual([]);
});
