// npm run soak [-- worlds [first seed]]: random worlds until the faults show that no test thought of.
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

await ensureInstalled();
const worlds = "src/sync/testing/worlds/soak.ts";
await run(projectNode(), ["scripts/run.mjs", worlds, ...process.argv.slice(2)]).catch(() => {
  process.exitCode = 1;
});
