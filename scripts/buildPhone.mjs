import { readdirSync } from "node:fs";
import { join } from "node:path";
import { exportFor } from "./buildWeb.mjs";
import { root, run } from "./toolchain.mjs";

const COMPILERS = {
  darwin: "osx-bin/hermesc",
  linux: "linux64-bin/hermesc",
  win32: "win64-bin/hermesc.exe",
};

/** The Android build's script before it is compiled, with its source map beside it. Answers where it is. */
export async function bundleForPhone(folder) {
  await exportFor("android", folder, "--no-bytecode", "--no-minify", "--source-maps");
  const scripts = join(folder, "_expo/static/js/android");
  const name = readdirSync(scripts).find((file) => file.endsWith(".js"));
  return join(scripts, name);
}

/** Whether the phone's engine takes it. Making it fast as well would take half a minute, and finds nothing more. */
export async function compileForPhone(bundle) {
  const compiler = join(root, "node_modules/hermes-compiler/hermesc", COMPILERS[process.platform]);
  await run(compiler, ["-O0", "-emit-binary", "-out", `${bundle}.hbc`, bundle], { quiet: true });
}
