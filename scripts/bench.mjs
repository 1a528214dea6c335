// npm run bench [name …]: speed, each figure beside a floor measured in the same run.
import { readdirSync } from "node:fs";
import { basename } from "node:path";
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

await ensureInstalled();
const wanted = process.argv.slice(2);
const benches = readdirSync("bench")
  .filter((file) => file.endsWith(".ts") && file !== "report.ts")
  .filter((file) => wanted.length === 0 || wanted.includes(basename(file, ".ts")));
for (const file of benches) {
  await run(projectNode(), ["--expose-gc", "scripts/run.mjs", `bench/${file}`]).catch((error) => {
    console.error(error.message);
    process.exitCode = 1;
  });
}
