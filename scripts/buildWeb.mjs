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
  if (platform === "web") writePublicFiles();
  const args = ["export", "-p", platform, "--output-dir", folder, ...options];
  await run(projectNode(), ["node_modules/expo/bin/cli", ...args], {
    quiet: true,
    env: { EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", CI: "1", NODE_ENV: "production" },
  });
  if (platform === "web") listParts(resolve(root, folder));
}

/** What can't be bundled: the page itself, and the part of the map that draws beside it. */
export function writePublicFiles() {
  const folder = join(root, "public");
  mkdirSync(folder, { recursive: true });
  const worker = "maplibre-gl-worker.mjs";
  copyFileSync(join(root, "node_modules/maplibre-gl/dist", worker), join(folder, worker));
  // The mark stands in the page, so that it is there before anything else is fetched.
  const mark = readFileSync(join(root, "assets/art/app/favicon.svg"), "base64");
  const page = readFileSync(join(root, "src/shell/startup/page.html"), "utf8");
  writeFileSync(join(folder, "index.html"), page.replace("%MARK%", `data:image/svg+xml;base64,${mark}`));
}

/** For pages that fetch them before they are needed. */
function listParts(folder) {
  const scripts = "/_expo/static/js/web";
  const parts = readdirSync(join(folder, scripts)).map((name) => `${scripts}/${name}`);
  writeFileSync(join(folder, "parts.json"), JSON.stringify(parts));
}
