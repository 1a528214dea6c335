/*
 * Finds the file of a browser that can be driven, trying the cheapest way first: the environment,
 * then the usual macOS place, then the PATH. Only when these give nothing does it install one, and
 * it throws when that isn't possible either.
 */
import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { run, withProgress } from "./toolchain.mjs";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "chrome"];
const MAC = "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome";

/** A Chromium or Chrome: the one in CHROME, one on this machine, or Debian's, installed where that is allowed. */
export async function findBrowser() {
  const found = process.env.CHROME ?? (existsSync(MAC) ? MAC : onPath());
  if (found) return found;
  // Installing needs root. Windows has no getuid, hence the optional call, which then gives
  // undefined.
  if (process.getuid?.() === 0 && existsSync("/usr/bin/apt-get")) {
    await withProgress("Installing Chromium", async () => {
      await run("apt-get", ["update"], { quiet: true });
      await run(
        "apt-get",
        ["install", "-y", "--no-install-recommends", "chromium", "fonts-noto-color-emoji"],
        {
          quiet: true,
        },
      );
    });
    const installed = onPath();
    if (installed) return installed;
  }
  throw new Error(
    "The browser tests need Chromium or Chrome. Install one, or name its file: CHROME=/path npm test",
  );
}

function onPath() {
  for (const name of NAMES) {
    try {
      // The command fails when it doesn't know the name, which throws here and moves the loop on
      // to the next one.
      return execFileSync("which", [name], { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] }).trim();
    } catch {
      // not this one
    }
  }
  return null;
}
