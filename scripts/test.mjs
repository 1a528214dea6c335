// npm test: from a fresh clone to one verdict.
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { availableParallelism, tmpdir } from "node:os";
import { join } from "node:path";
import { ensureInstalled, projectNode, root, run } from "./toolchain.mjs";

const scratch = mkdtempSync(join(tmpdir(), "tolvex-test-"));
const count = { passed: 0, failed: 0 };

try {
  await ensureInstalled();
  const { all, check } = await import("./steps.mjs");
  const { buildWeb } = await import("./buildWeb.mjs");
  const { bundleForPhone, compileForPhone } = await import("./buildPhone.mjs");
  const { findBrowser } = await import("./browser.mjs");

  const browser = await findBrowser();
  await check();
  let phoneBundle = "";
  await all([
    // With the same random lives each time: new ones may find what nobody has just broken.
    ["tests in Node", () => vitest("node", { CI: "1" })],
    [
      "the phone's bundle",
      async () => {
        phoneBundle = await bundleForPhone(join(scratch, "android"));
        await compileForPhone(phoneBundle);
      },
    ],
    ["the Android project", androidProject],
    ["the browser build", buildWeb],
  ]);
  // One after the other: side by side, people in them wait so long for the app that some lose their patience.
  const inBrowser = () => vitest("browser", { CHROME: browser }, ["--fileParallelism", ...workers(2.5)]);
  await all([["tests in the browser", inBrowser]]);
  await all([["tests on phones", () => vitest("phone", { PHONE_BUNDLE: phoneBundle }, workers(2))]]);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
} finally {
  rmSync(scratch, { recursive: true, force: true });
  console.log(`${count.passed} passed, ${count.failed} failed`);
}

/** A file keeps that many processors busy. */
function workers(processors) {
  return [`--maxWorkers=${Math.max(1, Math.floor(availableParallelism() / processors))}`];
}

async function vitest(project, env = {}, options = []) {
  const report = join(scratch, `${project}.json`);
  const args = [
    "run",
    "--project",
    project,
    "--reporter=dot",
    "--reporter=json",
    `--outputFile=${report}`,
    ...options,
  ];
  try {
    // All failures have room: the first one often brings about the others.
    await run(projectNode(), ["node_modules/vitest/vitest.mjs", ...args], { quiet: true, lines: 400, env });
  } finally {
    // Tests that the system has ended leave none.
    if (existsSync(report)) {
      const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, "utf8"));
      count.passed += numPassedTests;
      count.failed += numFailedTests;
    }
  }
}

/** Writes the native project from the settings, in a copy: the repository itself holds none. */
async function androidProject() {
  const copy = join(scratch, "project");
  const left = ["node_modules", "android", "dist", ".git", "service-data", ".expo"];
  cpSync(root, copy, {
    recursive: true,
    filter: (path) => !left.includes(path.slice(root.length).split("/")[0]),
  });
  symlinkSync(join(root, "node_modules"), join(copy, "node_modules"));
  const { writeAndroidProject } = await import("./androidProject.mjs");
  await writeAndroidProject(copy);
}
