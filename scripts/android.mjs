// npm run android: writes the native project, builds it and starts it on a connected phone or emulator.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { ensureInstalled, projectNode, run } from "./toolchain.mjs";

const JAVA = 17;
/** The usual ways to get them on each system. */
const INSTALL = {
  linux: { sdk: "sudo snap install android-studio --classic", java: "sudo apt install openjdk-17-jdk" },
  darwin: { sdk: "brew install --cask android-studio", java: "brew install --cask zulu@17" },
  win32: { sdk: "winget install Google.AndroidStudio", java: "winget install Microsoft.OpenJDK.17" },
}[process.platform === "darwin" || process.platform === "win32" ? process.platform : "linux"];

const sdk = findSdk();
const missing = [...missingInSdk(), ...missingJava()];
if (missing.length > 0) {
  console.error(`Building for Android needs more on this machine:\n\n${missing.join("\n\n")}`);
  process.exit(1);
}
try {
  await ensureInstalled();
  const { ensureAndroidProject } = await import("./androidProject.mjs");
  await ensureAndroidProject();
  const build = ["node_modules/expo/bin/cli", "run:android", ...process.argv.slice(2)];
  // It may ask something, as when another program has its port.
  await run(projectNode(), build, { stdin: "inherit", env: { ANDROID_HOME: sdk } });
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}

/** ANDROID_HOME, or where Android Studio puts it. */
function findSdk() {
  const usual = {
    linux: join(homedir(), "Android/Sdk"),
    darwin: join(homedir(), "Library/Android/sdk"),
    win32: join(process.env.LOCALAPPDATA ?? homedir(), "Android/Sdk"),
  }[process.platform];
  return [process.env.ANDROID_HOME, usual].find((folder) => folder && existsSync(folder));
}

function missingInSdk() {
  if (!sdk) {
    return [
      `Android's SDK. Install it, and start Android Studio once:\n  ${INSTALL.sdk}\nIf it lies elsewhere, set ANDROID_HOME to its folder.`,
    ];
  }
  if (existsSync(join(sdk, "licenses", "android-sdk-license"))) return [];
  const manager = join(sdk, "cmdline-tools/latest/bin/sdkmanager");
  return [
    `Your yes to the SDK's licences:\n  ${manager} --licenses\nIf that isn't there, tick "Android SDK Command-line Tools" in Android Studio: Settings, Android SDK, SDK Tools.`,
  ];
}

function missingJava() {
  // Some machines have only what runs Java, and not what builds it.
  const compiler = process.env.JAVA_HOME ? join(process.env.JAVA_HOME, "bin/javac") : "javac";
  const { stdout } = spawnSync(compiler, ["-version"], { encoding: "utf8" });
  const version = /javac (\d+)/.exec(stdout)?.[1];
  if (Number(version) === JAVA) return [];
  const found = version ? `, and ${compiler} is of Java ${version}` : "";
  return [
    `Java ${JAVA} with its compiler${found}. Install it, and set JAVA_HOME to its folder:\n  ${INSTALL.java}`,
  ];
}
