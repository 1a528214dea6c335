import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join, resolve } from "node:path";
import { fingerprintOf } from "./fingerprint.mjs";
import { projectNode, root, run, withProgress } from "./toolchain.mjs";

const SOURCES = [
  "src",
  "assets",
  "app.json",
  "babel.config.js",
  "metro.config.js",
  "index.web.js",
  "package-lock.json",
];
const builtFrom = join(root, "dist", ".built-from");

/** Exports the browser build into dist/ when a source changed since the last time. */
export async function buildWeb() {
  const wanted = fingerprintOf(SOURCES);
  if (existsSync(builtFrom) && readFileSync(builtFrom, "utf8") === wanted) return;
  rmSync(builtFrom, { force: true });
  await withProgress("Building the browser app", () => exportFor("web", "dist"));
  writeFileSync(builtFrom, wanted);
}

export async function exportFor(platform, folder, ...options) {
  if (platform === "web") copyMapWorker();
  const args = ["export", "-p", platform, "--output-dir", folder, ...options];
  await run(projectNode(), ["node_modules/expo/bin/cli", ...args], {
    quiet: true,
    env: { EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", CI: "1", NODE_ENV: "production" },
  });
  if (platform === "web") listParts(resolve(root, folder));
}

/** The part of the map that draws beside the page. It can't be bundled, and has to lie at an address of its own. */
export function copyMapWorker() {
  const name = "maplibre-gl-worker.mjs";
  mkdirSync(join(root, "public"), { recursive: true });
  copyFileSync(join(root, "node_modules/maplibre-gl/dist", name), join(root, "public", name));
}

/** For pages that fetch them before they are needed. */
function listParts(folder) {
  const scripts = "/_expo/static/js/web";
  const parts = readdirSync(join(folder, scripts)).map((name) => `${scripts}/${name}`);
  writeFileSync(join(folder, "parts.json"), JSON.stringify(parts));
}
