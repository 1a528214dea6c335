// Runs on whatever Node the machine has, before anything is installed: plain JavaScript, no packages.
import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

/** Installs the packages when those in place are not the ones that the lock file names. */
export async function ensureInstalled() {
  if (isInstalled()) return;
  await withProgress("Installing packages", () =>
    run(
      process.platform === "win32" ? "npm.cmd" : "npm",
      ["ci", "--no-audit", "--no-fund", "--loglevel=error"],
      {
        quiet: true,
      },
    ),
  );
}

function isInstalled() {
  const installed = join(root, "node_modules", ".package-lock.json");
  if (!existsSync(installed)) return false;
  const packagesOf = (file) => JSON.parse(readFileSync(file, "utf8")).packages;
  const present = packagesOf(installed);
  return Object.entries(packagesOf(join(root, "package-lock.json"))).every(
    // Optional ones may be for other machines.
    ([path, { version, optional, extraneous }]) =>
      path === "" || optional || extraneous || present[path]?.version === version,
  );
}

/** The Node that the project's own scripts run on: installed with the packages, whatever the machine has. */
export function projectNode() {
  const own = join(root, "node_modules", "node", "bin", process.platform === "win32" ? "node.exe" : "node");
  if (existsSync(own)) return own;
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major > 24 || (major === 24 && minor >= 3)) return process.execPath;
  throw new Error(
    `Node 24 is missing in node_modules, and this machine has ${process.version}. Run: npm rebuild node`,
  );
}

/** Resolves when the command ends well; in quiet mode only a failure tells its output, or the last lines of it. */
export function run(
  command,
  args,
  { quiet = false, lines = 30, stdin = "ignore", cwd = root, env = {}, onSpawn } = {},
) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, {
      cwd,
      env: {
        ...process.env,
        PATH: join(root, "node_modules", ".bin") + delimiter + process.env.PATH,
        ...env,
      },
      stdio: [stdin, quiet ? "pipe" : "inherit", quiet ? "pipe" : "inherit"],
    });
    onSpawn?.(child);
    let output = "";
    child.stdout?.on("data", (text) => (output += text));
    child.stderr?.on("data", (text) => (output += text));
    child.on("error", reject);
    child.on("close", (code, signal) => {
      if (code === 0) resolve(output);
      else
        reject(
          new Error(
            `${output.trim().split("\n").slice(-lines).join("\n")}\n${command} ended with ${signal ?? code}`,
          ),
        );
    });
  });
}

/** Shows that a long step is alive: one line on a terminal, a line every ten seconds in a log. */
export async function withProgress(title, work) {
  const startedAt = Date.now();
  const line = () => `${title} … ${Math.round((Date.now() - startedAt) / 1000)} s`;
  const isTerminal = process.stdout.isTTY;
  console.log(`${title} …`);
  const timer = setInterval(
    () => (isTerminal ? process.stdout.write(`\r${line()}`) : console.log(line())),
    isTerminal ? 1000 : 10_000,
  );
  try {
    return await work();
  } finally {
    clearInterval(timer);
    if (isTerminal) process.stdout.write("\r\x1b[K");
    console.log(`${title}: ${((Date.now() - startedAt) / 1000).toFixed(1)} s`);
  }
}
