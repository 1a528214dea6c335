// npm run dev: the app with fast refresh, behind the service. The development server itself listens elsewhere.
import { writePublicFiles } from "./buildWeb.mjs";
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

const port = process.env.PORT ?? "4800";
const pagesPort = process.env.PAGES_PORT ?? "8081";

await ensureInstalled();
// Copies a file out of node_modules, so it has to follow the installation.
writePublicFiles();
const children = [];
const onSpawn = (child) => children.push(child);
// With a handler in place a signal no longer ends this process by itself: it is passed on, and the
// race below settles once a child has ended.
for (const signal of ["SIGINT", "SIGTERM"])
  process.on(signal, () => children.forEach((child) => void child.kill(signal)));

// Neither is of use alone: whichever ends first, well or badly, settles the race, and the other is
// stopped below.
await Promise.race([
  run(projectNode(), ["node_modules/expo/bin/cli", "start", "--port", pagesPort], {
    env: { EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1" },
    onSpawn,
  }),
  run(projectNode(), ["scripts/run.mjs", "service/main.ts"], {
    env: { PORT: port, PAGES: `http://localhost:${pagesPort}`, TOLVEX_TEST: "1" },
    onSpawn,
  }),
]).catch((error) => {
  console.error(error.message);
  process.exitCode = 1;
});
for (const child of children) child.kill("SIGTERM");
