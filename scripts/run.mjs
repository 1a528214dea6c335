// node scripts/run.mjs <file.ts> [arguments]: runs TypeScript that shares modules with the app, with the
// `x.node.ts` twins in place of the phone's.
import { mkdirSync, rmSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import { root } from "./toolchain.mjs";

const [entry, ...args] = process.argv.slice(2);
const outdir = join(root, "node_modules", ".cache", "run");
mkdirSync(outdir, { recursive: true });
// One file for each process, or two runs at once would read each other's half-written code.
const outfile = join(outdir, `${basename(entry).replace(/\.tsx?$/, "")}-${process.pid}.mjs`);
await build({
  entryPoints: [resolve(entry)],
  outfile,
  bundle: true,
  platform: "node",
  format: "esm",
  packages: "external",
  sourcemap: "inline",
  resolveExtensions: [".node.ts", ".ts", ".tsx", ".mjs", ".js", ".json"],
  logLevel: "error",
});
process.once("exit", () => rmSync(outfile, { force: true }));
process.setSourceMapsEnabled(true);
process.argv = [process.argv[0], resolve(entry), ...args];
const { main } = await import(pathToFileURL(outfile).href);
await main?.();
