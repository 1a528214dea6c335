// npm run bench [name …]: speed, each figure beside a floor measured in the same run.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { ensureInstalled, projectNode, root, run } from "./toolchain.mjs";

/** What the benches share. */
const HELPERS = [
  ...["report.ts", "largeAccount.ts", "pageProbes.ts", "databasePage.ts", "stage.ts"],
  ...["filePage.ts", "photoChat.ts"],
];

await ensureInstalled();
const wanted = process.argv.slice(2);
const benches = benchesIn("bench");
const inBrowser = benchesIn("bench/browser");

// One at a time, since benches side by side would take processor time from each other and spoil
// the figures.
for (const file of benches) await bench(file);
// When the names given pick no browser bench, the web export and the search for a browser are
// skipped.
if (inBrowser.length > 0) {
  const { buildWeb } = await import("./buildWeb.mjs");
  const { findBrowser } = await import("./browser.mjs");
  await buildWeb();
  const env = { CHROME: await findBrowser(), PAGES: join(root, "dist") };
  for (const file of inBrowser) await bench(file, env);
}

/**
 * Names are compared without their ending: "sync" picks sync.ts, in both folders if both have one.
 * A name that fits no file picks nothing and raises no error.
 */
function benchesIn(folder) {
  return readdirSync(join(root, folder))
    .filter((file) => file.endsWith(".ts") && !HELPERS.includes(file))
    .filter((file) => wanted.length === 0 || wanted.includes(file.replace(".ts", "")))
    .map((file) => `${folder}/${file}`);
}

async function bench(file, env = {}) {
  // The failure is caught here, so the remaining benches still run, while the exit code stays 1.
  await run(projectNode(), ["--expose-gc", "scripts/run.mjs", file], { env }).catch((error) => {
    console.error(error.message);
    process.exitCode = 1;
  });
}
