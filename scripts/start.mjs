// npm start: from a fresh clone to the running app.
import { createServer } from "node:net";
import { buildWeb } from "./buildWeb.mjs";
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

const port = Number(process.env.PORT ?? 4800);
const host = process.env.HOST ?? "127.0.0.1";

// Once the service runs it ends itself, and this process waits for it.
let service = null;
// Before the service has started there is nothing to hand the signal to, so the process ends at
// once with 1.
for (const signal of ["SIGINT", "SIGTERM"]) {
  process.on(signal, () => (service ? service.kill(signal) : process.exit(1)));
}

try {
  // Comes first so that a taken port is told at once, not after the installation and the build.
  await checkPort();
  await ensureInstalled();
  await buildWeb();
  await run(projectNode(), ["scripts/run.mjs", "service/main.ts"], {
    onSpawn: (child) => {
      service = child;
    },
  });
} catch (error) {
  console.error(`\n${plainly(error)}`);
  process.exitCode = 1;
}

function checkPort() {
  return new Promise((resolve, reject) => {
    // Listening for a moment is the test: a taken port raises an error event, which rejects.
    // Otherwise the promise resolves only after the probe has closed and freed the port.
    const probe = createServer();
    probe.once("error", reject);
    probe.listen(port, host, () => probe.close(resolve));
  });
}

function plainly(error) {
  if (error.code === "EADDRINUSE")
    return `Port ${port} is taken. Stop what uses it, or choose another: PORT=4801 npm start`;
  // The message is searched as well as the code, for errors that name the cause only in their
  // text.
  if (/ENOSPC/.test(`${error.code} ${error.message}`)) return "The disk is full.";
  return error.message;
}
